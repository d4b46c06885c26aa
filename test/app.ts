/** What tests use of the app on a device. */
export { authRepository } from '@/core/auth/authRepository';
export { useAuthStore } from '@/core/auth/authStore';
export { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
export { supabase } from '@/core/backend';
export { databaseService } from '@/core/storage/databaseService';
export { openDatabase } from '@/platform/database';
export { documentFolder } from '@/platform/files';
export { keyValueStore } from '@/platform/keyValueStore';
export { getSodium } from '@/platform/sodium';
