// Who works on a report, and what others may do with it meanwhile.
//
// Work lets others act: dialogs, waits for a server, and whatever reads, totals, formats or saves for long,
// serve messages, and these bring timers and calls of other programs. What the work still uses must not go
// then: records, pages, sections, the report itself. So each member that works for a client notes that it
// uses the report, and whoever is served within it learns what is refused.
#pragma once
#include <cstdint>

namespace vr {

class RDReportDocument;

class ReportUse {
 public:
  enum class Others : uint8_t { MayRead, MayLook };  // Reading is what prints, exports, saves or reads.

  // The report, and the one around it, stay until the use ends, also when their last client lets go.
  ReportUse(RDReportDocument&, Others);
  ReportUse(const ReportUse&) = delete;
  ~ReportUse();

  // Whether the caller is served within somebody's work on the report, or on one of the same tree.
  static bool RefusesReading(RDReportDocument&);
  static bool RefusesChanges(RDReportDocument&);

 private:
  static const ReportUse* findAround(RDReportDocument&, bool reads);

  static thread_local const ReportUse* innermost_;
  const ReportUse* const outer_;
  RDReportDocument& main_;
  const bool hasClients_;
  const Others others_;
  const int loopsBefore_;
};

// The design stays as it is while pages are made, or a client is asked, outside the runs of the print job.
class HeldDesign {
 public:
  explicit HeldDesign(RDReportDocument&);
  HeldDesign(const HeldDesign&) = delete;
  ~HeldDesign();

 private:
  RDReportDocument& main_;
  const bool begins_;
};

}  // namespace vr
