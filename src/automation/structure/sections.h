// The sections of a report, or those of one area. Only an area can get new ones, and it keeps its last.
#pragma once
#include "automation/served/collection.h"
#include "served/ISections.h"

namespace vr {

class RDArea;
class RDReportDefinition;
class RDSection;

class CMSections : public Collection<CMSections, ISections> {
 public:
  explicit CMSections(RDReportDocument& report) : Collection(report) {}
  explicit CMSections(RDArea&);

  int32_t Count() const;
  // By a position from 1, a name, or a short name such as "GH2b"; in an area also by a letter alone.
  Result<RDSection*> Item(const VARIANT& index) const;
  // Behind the section of that position or name; 0 makes it the first. Without an index, it becomes the last.
  Result<RDSection*> Add(Ready, const VARIANT& index);
  Status Delete(Ready, const VARIANT& index);

 private:
  RDArea& area() const;
  RDReportDefinition& report() const;
  std::optional<int32_t> placeInArea(std::string_view name) const;  // from 1
  bool ofArea_ = false;
};

}  // namespace vr
