#include "forms/xfa/services/credentials.h"

void DeleteServiceCredentials() { }
