// What is special about a refresh.
#pragma once
#include "report/document/report_tree.h"

namespace vr {

// A report that keeps its data counts as changed when it reads others. Nobody has changed one by a refresh:
// if it was unchanged before, it is so again at the end. Unless that is wanted, the object does nothing.
class UnchangedDesign {
 public:
  explicit UnchangedDesign(RDReportDocument& report, bool isWanted = true)
      : main_(report.GetMainReport()), isWanted_(isWanted && !main_.IsModified()) {}
  UnchangedDesign(const UnchangedDesign&) = delete;
  ~UnchangedDesign() {
    if (isWanted_ && main_.IsModified())
      forEachReport(main_, [](RDReportDocument& each) { each.SetModified(false); });
  }

 private:
  RDReportDocument& main_;
  const bool isWanted_;
};

// Lives while a refresh reads in this thread. Whoever cancels a refresh wants the records from before, not
// some of the new ones.
class RefreshScope {
 public:
  RefreshScope() { isOpen_ = true; }
  ~RefreshScope() { isOpen_ = false; }
  RefreshScope(const RefreshScope&) = delete;
  static bool IsOpen() { return isOpen_; }

 private:
  static inline thread_local bool isOpen_ = false;
};

}  // namespace vr
