// All that brings a deleted section back as it was stored: with its objects, its guidelines, the name by
// which clients know it, and its XML tag.
#pragma once
#include <optional>

#include "report/commands/kept_object.h"

namespace vr {

class RDArea;

// How a command finds an area again.
class AreaPlace {
 public:
  explicit AreaPlace(const RDArea&);
  RDArea* find(const RDReportDefinition&) const;  // Answers null if there is none.

 private:
  int32_t pair_;  // The index of its pair.
  bool header_;
};

// When a section leaves its area and only one is left there, that one hands its page breaks to the area. This
// gives both their options back.
class SharedBreaks {
 public:
  ErrorCode keep(const RDSection& leaving);
  ErrorCode restore(RDArea&) const;  // While the section is out of the area.

 private:
  struct Options {
    Snapshot area, section;
  };
  std::optional<Options> options_;  // Nothing is handed over without them.
};

class KeptSection {
 public:
  enum class PageBreaks { HandedOver, Stay };
  // Keeps the section and deletes it from the report. After a failure it is in the report as before.
  ErrorCode takeOut(RDSection&, PageBreaks = PageBreaks::HandedOver);
  // Makes the section anew at its old place. After a failure it is not in the report.
  ErrorCode putBack(RDReportDefinition&) const;

 private:
  ErrorCode putObjectsBack(RDReportDefinition&) const;

  std::optional<AreaPlace> area_;
  uint16_t index_ = 0;  // within its area
  std::vector<KeptObject> objects_;
  Snapshot section_;
  SharedBreaks breaks_;
};

}  // namespace vr
