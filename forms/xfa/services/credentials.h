#pragma once

// Forgets the credentials that data connections were given in this session.
void DeleteServiceCredentials();
