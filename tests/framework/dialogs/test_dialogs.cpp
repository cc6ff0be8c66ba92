/*
 * Keeps the test dialogs as template text and makes them the current resources. use() parses the
 * text, lets the resource folder answer for what the text lacks, and hands the result over; it has
 * to run before a window is created from one of these templates.
 */
#include "framework/dialogs/test_dialogs.h"

#include "platform/res/resource.h"

// The numbers must agree with the enums in the header: dialog 6 is kHost, and its text 108 is
// kList.
static const char kTestDialogs[] = R"(
strings
  1 "Small"
  2 "Large"
  3 "Huge, and with a name wider than a field"
dialog 1 "Values"
  text "&Name:"     edit 100
  check 101 "&Enabled"
  text "&Count:"    edit 102 number spin 103
  text "&Size:"     droplist 104 sorted
  radio 105 "S&mall" pushlike  radio 106 "&Large" pushlike
  text "&Real:"     edit 107
  right  button 1 "OK" default  button 2 "Cancel"  button 12321 "&Apply"  button 57670 "&Help"
dialog 2 "Anchored" 200x100 resizable
  edit 100
  list 108
  right  button 1 "OK" default  button 12321 "&Apply"
dialog 3 "Items"
  group "Items"
    edit 100
    combo 109
    list 108 multiselect
    scroll 111
  right  button 110 "&Do"  button 1 "OK" default  button 2 "Cancel"
dialog 4 "A page with a rather long name" 120x50
  text "&Name:"  edit 100
dialog 5 "Another page whose name is long as well" 220x80
  text "&Name:"  edit 100
dialog 6 "Host" resizable
  edit 100
  text 108 40x20 fill
  right  button 1 "OK" default
dialog 7
  check 101 "A panel that needs more room than its place has"
  list 108 h80
dialog 8 "Empty" 100x50
)";

void test_dialogs::use() {
  // Static, so the folder is loaded on the first call only.
  static const vr::Resources folder = *vr::loadResources(vr::resourceFolder());
  vr::Resources own;
  own.add(kTestDialogs, "test.res");
  own.fallBackTo(folder);
  vr::useResources(std::move(own));
}
