// Dialogs that tests of windows open.
#pragma once

void useTestDialogs();
