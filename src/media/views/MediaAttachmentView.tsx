import type { AttachmentProps } from './attachmentProps';
import { DocumentAttachment } from './DocumentAttachment';
import { VisualAttachment } from './VisualAttachment';

/** A photo, video or document in its message, from where it opens. */
export function MediaAttachmentView(props: AttachmentProps) {
  const Attachment = props.type === 'document' ? DocumentAttachment : VisualAttachment;
  return <Attachment key={props.media.mediaId} {...props} />;
}
