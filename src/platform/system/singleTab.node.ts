import type * as phone from './singleTab';

export const becomeOnlyTab: typeof phone.becomeOnlyTab = async () => {};
export const sendOthersAway: typeof phone.sendOthersAway = () => {};
