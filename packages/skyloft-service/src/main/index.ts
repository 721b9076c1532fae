export { SkyloftSignInService } from './sign-in-service';
