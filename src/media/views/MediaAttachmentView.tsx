import type { AttachmentProps } from './attachmentProps';
import { DocumentAttachment } from './DocumentAttachment';
import { VisualAttachment } from './VisualAttachment';

/** A photo, video or document in its message. A tap opens it. */
export function MediaAttachmentView(props: AttachmentProps) {
  const Attachment = props.type === 'document' ? DocumentAttachment : VisualAttachment;
  return <Attachment key={props.media.mediaId} {...props} />;
}
