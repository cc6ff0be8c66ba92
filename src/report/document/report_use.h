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
  enum class Kind : uint8_t {
    Design,  // A person edits in a dialog. Others may read: print, export, save or refresh.
    Change,  // Others may only look. Handlers of the notices that it brings may change more.
    Reading  // Others may only look, and so may those handlers.
  };

  // The report, and the one around it, stay until the use ends, also when their last client lets go.
  ReportUse(RDReportDocument&, Kind);
  ReportUse(const ReportUse&) = delete;
  ~ReportUse();

  // Whether the caller runs in a message loop that was opened within a use of this report, or of another one
  // of its tree. Reading is refused only if that use is more than a person's dialog. Changes are also refused
  // to whoever hears of a step of a command: the next steps count on what is there.
  static bool RefusesReading(RDReportDocument&);
  static bool RefusesChanges(RDReportDocument&);
  // Whether the caller is a handler within a use of kind Reading. False during a run of the print job, which
  // tells by itself which reports are busy.
  static bool IsReading(RDReportDocument&);

 private:
  template <class Test>
  static bool anyAround(RDReportDocument&, Test);

  static thread_local const ReportUse* innermost_;
  const ReportUse* const outer_;
  RDReportDocument& main_;
  const bool hasClients_;
  const Kind kind_;
  const int loopsBefore_;  // the message loops that were open when the use began
};

// The design stays as it is while pages are made, or a client is asked, outside the runs of the print job.
class HeldDesign {
 public:
  explicit HeldDesign(RDReportDocument&);
  HeldDesign(const HeldDesign&) = delete;
  ~HeldDesign();

 private:
  RDReportDocument& main_;
  const bool begins_;  // False if the design is held already.
};

}  // namespace vr
