// The fields that a chart shows, as lists that its clients change.
#pragma once
#include "automation/served/collection.h"
#include "automation/served/field_argument.h"
#include "charts/chart/chart_object.h"
#include "served/IFieldDefinitions.h"
#include "served/IObjectSummaryFieldDefinitions.h"

namespace vr {

// What splits its values. A chart of groups takes them in their order, beginning with the one right below it;
// a chart of a cross-tab takes its outermost row or column, and one that divides it.
class CMFieldDefinitions : public Collection<CMFieldDefinitions, IFieldDefinitions> {
 public:
  explicit CMFieldDefinitions(RDChartObject& chart) : Collection(chart) {}
  int32_t Count() const;
  Result<RDFieldDefinition*> Item(int32_t index) const;
  Status Add(Ready, const FieldArgument&);  // There are no more than two.
  Status Delete(Ready, const VARIANT&);     // by a position from 1, as formulas write it, or the field itself

 private:
  RDChartObject& chart() const { return about<RDChartObject>(); }
};

// The values of a chart. Only charts of records and of groups can change them.
class CMObjectSummaryFieldDefinitions
    : public Collection<CMObjectSummaryFieldDefinitions, IObjectSummaryFieldDefinitions> {
 public:
  explicit CMObjectSummaryFieldDefinitions(RDChartObject& chart) : Collection(chart) {}
  int32_t Count() const;
  Result<RDFieldDefinition*> Item(int32_t index) const;
  // A chart of groups takes a summary, a chart of records any field that can be summarized.
  Status Add(Ready, const FieldArgument&);
  Status Delete(Ready, int32_t index);

 private:
  RDChartObject& chart() const { return about<RDChartObject>(); }
};

}  // namespace vr
