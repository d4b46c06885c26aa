export { VerifySafetyNumberScreen as default } from '@/contacts/verification/VerifySafetyNumberScreen';
