/*
 * Turns dialog script text into a resource set and makes that the one in use; useTestDialogs does
 * so with the fixed script below, which declares dialogs 16867 and 16866.
 */
#include "platform/window/dialogs.h"

#include "platform/res/resource.h"

static const char kScript[] = R"(
dialog 16867 "Create Alert" 261x103
  text "&Name"      edit 17706 fill        button 17710 "Con&dition"
  text "&Message"   edit 17707 fill
  check 17273 "&Enabled"
  right  button 1 "&OK" default  button 2 "&Cancel"  button 57670 "&Help"
dialog 16866 "Create Alerts" 205x182
  text 17607 "&Alerts:"!
  list 17716 fill h100
  right  button 17720 "&New"  button 17719 "&Edit"  button 17709 "&Delete"  button 1 "&Close" default
)";

void useTestDialogs() {
  useDialogs(kScript);
}
void useDialogs(std::string_view script) {
  vr::Resources r;
  r.add(script, "test.res");
  vr::useResources(std::move(r));
}
