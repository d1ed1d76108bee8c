#pragma once

// The data that waits until its form opens in the browser, and goes with the plug-in.
void ForgetAllExpectedForms();
