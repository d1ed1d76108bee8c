#pragma once

// Lists what auto-complete remembers. What the person removes is gone, however he leaves.
void RunAutoFillList();
