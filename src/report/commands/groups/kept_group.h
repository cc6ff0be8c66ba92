// All that brings a deleted group back as it was stored, with the sections that it still had.
#pragma once
#include <string>
#include <vector>

#include "report/commands/sections/kept_section.h"

namespace vr {

class RDGroupAreaPair;

class KeptGroup {
 public:
  // Keeps the group and deletes it from the report. After a failure it is in the report as before.
  ErrorCode takeOut(RDGroupAreaPair&);
  // Makes the group anew at its old place.
  ErrorCode putBack(RDReportDefinition&) const;

 private:
  ErrorCode putSectionsBack(RDReportDefinition&) const;

  uint16_t number_ = 0;  // from 0
  std::string pair_;     // The bytes of the area pair, without its sections.
  Snapshot options_;
  std::vector<KeptSection> sections_;
};

}  // namespace vr
