// The row of a field that a report is to show.
#pragma once
#include <memory>

#include "designer/fields/report_field_item.h"
#include "report/fields/field_definition.h"
#include "report/needs/olap_member_api.h"

namespace vr {

// What is shown of a cube's dimension.
struct DimensionChoice {
  std::vector<OlapMember> members;
  std::string aliasTable;  // in whose words the members are shown; empty for their names
};

class OLAPReportFieldItem : public VChosenFieldItem {
 public:
  explicit OLAPReportFieldItem(RDFieldDefinition& field)
      : VChosenFieldItem(field, field.IsOlapField() ? Place::Cube : Place::Report) {}
  std::unique_ptr<VFieldListItem> Clone() const override {
    return std::make_unique<OLAPReportFieldItem>(*this);
  }

  // All rows of one dimension share this choice.
  std::shared_ptr<DimensionChoice> choice = std::make_shared<DimensionChoice>();
};

}  // namespace vr
