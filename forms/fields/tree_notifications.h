#pragma once

// Lets the field trees follow what the host does to their documents.
void RegisterFieldTreeNotifications();
