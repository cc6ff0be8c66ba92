// What the surfaces and the field tree ask of the window around them.
#pragma once
#include <functional>

#include "client/SubreportObject.h"
#include "platform/window/window.h"

class DesignHost {
 public:
  virtual ~DesignHost() = default;
  // All calls that edit the report go through here. The user is told of a failure, the window stays as it
  // was, and the answer is false.
  virtual bool run(const std::function<void()>& work) = 0;
  virtual void tell(const std::string& news) {}  // below the report, until the next command
  // Ends the editing of a text in its place on the surface. Whatever works on the report or its fields calls
  // this first.
  virtual void endEditing() {}
  // A folder of forms whose data environments can be added as tables (docs/hosts.md). Members such as
  // addDatabase take it as their last argument.
  virtual vr::client::Object project() const { return {}; }
  virtual void openSubreport(const vr::client::SubreportObject&) = 0;
  virtual void showContextMenu(vr::Point onScreen) = 0;  // of what is selected in the surface that is shown
};
