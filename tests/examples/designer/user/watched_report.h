// A report beside its history: undo and redo must give it back as it was stored at each step.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "client/Report.h"
#include "framework/document/document.h"

namespace vr {

class RDReportDocument;

class WatchedReport {
 public:
  explicit WatchedReport(const client::Report&);

  // After something was done that is neither undo nor redo. These answer what went wrong, or an empty text.
  std::string Look(bool mayEndHistory = false);
  std::string Undo();
  std::string Redo();
  std::string UndoAll();
  // After nothing should have changed: neither the report nor the history.
  std::string LookUnchanged();
  void BeginAnew();           // after a change that the history does not hold
  size_t CountSteps() const;  // 0: the history was emptied

 private:
  using Stored = std::vector<std::string>;  // the main report, and each subreport
  Stored stored() const;
  std::string compare(size_t step);
  static std::string differences(const Stored& known, const Stored& now);
  std::string move(ErrorCode (QMDoc::*)(), size_t to);

  client::Report report_;
  RDReportDocument& document_;
  size_t step_ = 0;
  std::map<size_t, Stored> known_;  // by the step of the history
};

}  // namespace vr
