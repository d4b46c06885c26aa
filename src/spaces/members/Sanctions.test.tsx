// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { noticeServerTime } from '@/core/serverClock';
import { instantiateTemplate } from '../model/instantiateTemplate';
import { NO_DATA } from '../state/spacesState';
import { useSpacesStore } from '../state/spacesStore';
import { Sanctions } from './Sanctions';

test.each([3, -3])(
  "a timeout ends by the server's time, even if the device's clock is %i hours off",
  async (hours) => {
    // With 3 the server is three hours behind the device, so the device's clock runs ahead; with
    // -3 it is the other way round.
    const serverTime = Date.now() - hours * 3_600_000;
    noticeServerTime(serverTime);
    const { owner: member } = instantiateTemplate({
      templateId: 'gaming',
      name: '',
      ownerId: 'bela',
    });
    const show = (timedOutUntil: string | null) =>
      useSpacesStore.setState({
        data: { owls: { ...NO_DATA, members: [{ ...member, timedOutUntil }] } },
      });
    const ends: string[] = [];
    // Plays the backend: it notes the requested end, then writes it to the store, where the
    // component looks for it. The leading commas skip the space and the user.
    const timeoutMember = async (...[, , until]: [string, string, string]) => {
      ends.push(until);
      show(until);
    };
    useSpacesStore.setState({ backend: Object({ timeoutMember }) });
    show(null);
    render(
      <Sanctions
        spaceId="owls"
        userId="bela"
        may={() => true}
        open="timeout"
        onOpen={() => {}}
        reason=""
        onChangeReason={() => {}}
        purgeSeconds={0}
        onChangePurge={() => {}}
        onRemoved={() => {}}
      />,
    );
    fireEvent.click(screen.getByText('60 sec'));
    // Needs the server's time for reading too: on a device three hours ahead, this end is already
    // past by its own clock.
    expect(await screen.findByText('End timeout')).toBeDefined();
    const lasts = Date.parse(ends[0] ?? '') - serverTime;
    // Leaves five seconds for the time between taking serverTime and the press.
    expect(Math.abs(lasts - 60_000)).toBeLessThan(5000);
  },
);
