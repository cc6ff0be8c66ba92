// Tells which alerts the records of a report and of its subreports have raised: each once, until somebody
// forgets them because the records are read again.
#pragma once
#include <set>
#include <string>

#include "client/Report.h"
#include "platform/window/window.h"

class RaisedAlerts {
 public:
  void Tell(vr::CWnd& window, const vr::client::Report&);
  void Forget() { told_.clear(); }

 private:
  std::set<std::string> told_;
};
