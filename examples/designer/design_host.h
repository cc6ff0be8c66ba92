// What the surfaces and the field tree ask of the window around them.
#pragma once
#include <functional>

#include "client/SubreportObject.h"
#include "platform/window/window.h"

class DesignHost {
 public:
  virtual ~DesignHost() = default;
  // The one door for calls that edit. A failure is told, and leaves the window as it was; the answer is false
  // then.
  virtual bool run(const std::function<void()>& work) = 0;
  virtual void tell(const std::string& news) {}  // below the report, until the next command
  // Of a text in place. Whatever works on the report or its fields calls it first.
  virtual void endEditing() {}
  // The "data" of those members that look for tables.
  virtual vr::client::Object project() const { return {}; }
  virtual void openSubreport(const vr::client::SubreportObject&) = 0;
  virtual void showContextMenu(vr::Point onScreen) = 0;  // of what is selected in the surface that is shown
};
