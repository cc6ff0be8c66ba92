// Dialogs that tests of windows open.
#pragma once
#include <string_view>

void useTestDialogs();
void useDialogs(std::string_view script);
