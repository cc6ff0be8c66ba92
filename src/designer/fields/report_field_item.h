// The row of a field that the report has already.
#pragma once
#include "designer/fields/field_list_item.h"
#include "report/fields/field_reference.h"

namespace vr {

// The field counts as used while the row lives, unless it is of a kind that stays without a use. When the
// field goes, the row stays without one.
class VReportFieldListItem : public VFieldListItem {
 public:
  VReportFieldListItem(std::string text, RDFieldDefinition*, Place place = Place::Report);
  VReportFieldListItem(const VReportFieldListItem&);

  std::unique_ptr<VFieldListItem> Clone() const override;

  RDFieldDefinition* GetField(bool create = true) override { return field_.get(); }
  FieldType GetValueType() override;

 private:
  FieldReference field_;
};

// A field's row in a list of chosen fields. It names the table too, since several may have such a column.
class VChosenFieldItem : public VReportFieldListItem {
 public:
  explicit VChosenFieldItem(RDFieldDefinition& field, Place place = Place::Report)
      : VReportFieldListItem(FieldDisplayName(field, true), &field, place) {}
  std::unique_ptr<VFieldListItem> Clone() const override { return std::make_unique<VChosenFieldItem>(*this); }
  std::string GetDisplayText(bool) override { return GetText(); }
};

}  // namespace vr
