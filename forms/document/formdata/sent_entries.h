#pragma once

#include "pellumo/api/types.h"

// What somebody should know before the data of his form leave it. The entries are those that the
// form's scripts have replaced, and the pages don't show yet.

// False when he doesn't want that. Where another question comes before it, he is only told; of his
// own script, he knows what it sends, but for a password.
enum class SentEntries { asked, told, own };
bool MaySendEntries(PDDoc document, SentEntries how);
