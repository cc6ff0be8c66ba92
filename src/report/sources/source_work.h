// Keeps a data source for those who work on it.
//
// Who reads a data source, totals it or makes its pages lets others act now and then, and they may drop it.
// It is gone for everybody else then, and cancelled, but stays as it is until the outermost work on it ends.
#pragma once
#include <memory>

namespace vr {

class DSDataSourceBase;
class RDReportDocument;

class SourceWork {
 public:
  explicit SourceWork(DSDataSourceBase&);
  SourceWork(const SourceWork&) = delete;
  ~SourceWork();

  // Whether the caller acts within somebody's work on the data source, and must not change it.
  static bool IsInterrupted(const DSDataSourceBase&);
  // Ends the data source, at once or with the work on it.
  static void End(std::unique_ptr<DSDataSourceBase>);

 private:
  static thread_local SourceWork* innermost_;
  SourceWork* const outer_;
  const DSDataSourceBase& source_;
  RDReportDocument& main_;  // The data source ends before it.
  const int loopsBefore_;   // Message loops that were open when the work began. A later one interrupts it.
  std::unique_ptr<DSDataSourceBase> dropped_;
};

}  // namespace vr
