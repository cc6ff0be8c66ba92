// Decides whether a report's records must be read again. A report keeps them after a run, and a changed
// selection formula only chooses among them; but who designs a report expects all that the database has.
#pragma once
#include <set>
#include <string>

#include "client/Report.h"
#include "platform/window/window.h"

class ReadRecords {
 public:
  explicit ReadRecords(const vr::client::Report&);  // as it was opened

  // Before each run. When the selection has changed since the last one, the database is read again, and the
  // user is asked for the values of parameters. Where the report's file has brought the records, he decides;
  // when they cannot be replaced, they stay, and a Failure is thrown.
  void follow(vr::CWnd& window);

 private:
  const vr::client::Report report_;
  bool cameWithFile_;
  std::set<std::string> selections_;
};
