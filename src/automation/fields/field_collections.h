// The report's own fields as lists. Formulas of formats and conditions stand in none, nor do the groups and
// the totals of cross-tabs.
#pragma once
#include "automation/served/collection.h"
#include "automation/served/field_argument.h"
#include "model/enums.h"
#include "report/fields/field_definition.h"
#include "served/IFormulaFieldDefinitions.h"
#include "served/IGroupNameFieldDefinitions.h"
#include "served/IRunningTotalFieldDefinitions.h"
#include "served/ISQLExpressionFieldDefinitions.h"
#include "served/ISummaryFieldDefinitions.h"

namespace vr {

std::vector<RDFieldDefinition*> listedFields(const RDReportDocument&, FieldKind);

template <class Self, class I, FieldKind kind>
class FieldCollection : public Collection<Self, I> {
 public:
  explicit FieldCollection(RDReportDocument& report) : Collection<Self, I>(report) {}
  int32_t Count() const { return int32_t(listedFields(*this->document(), kind).size()); }
  Result<RDFieldDefinition*> Item(int32_t index) const {
    return itemOf(listedFields(*this->document(), kind), index);
  }
};

// A missing name is error::invalidName, as is one that a new field cannot have because it is taken.
Result<RDFieldDefinition*> fieldOfName(const RDReportDocument&, FieldKind, std::string_view name);
// Deletes a field by its position from 1 or by its name. Refuses a field that is used.
Status deleteField(const ServedBody&, FieldKind, const VARIANT& index);

template <class Self, class I, FieldKind kind>
class NamedFieldCollection : public FieldCollection<Self, I, kind> {
 public:
  using FieldCollection<Self, I, kind>::FieldCollection;
  Result<RDFieldDefinition*> GetItemByName(const std::string& name) const {  // in any letter case
    return fieldOfName(*this->document(), kind, name);
  }
  Status Delete(Ready, const VARIANT& index) { return deleteField(*this, kind, index); }
};

class CMFormulaFieldDefinitions
    : public NamedFieldCollection<CMFormulaFieldDefinitions, IFormulaFieldDefinitions, FieldKind::Formula> {
 public:
  using NamedFieldCollection::NamedFieldCollection;
  // The text is in the report's syntax, and may still be faulty.
  Result<RDFieldDefinition*> Add(Ready, const std::string& name, const std::string& text);
};

class CMSQLExpressionFieldDefinitions
    : public NamedFieldCollection<CMSQLExpressionFieldDefinitions, ISQLExpressionFieldDefinitions,
                                  FieldKind::SQLExpression> {
 public:
  using NamedFieldCollection::NamedFieldCollection;
  Result<RDFieldDefinition*> Add(Ready, const std::string& name, const std::string& text);
};

class CMRunningTotalFieldDefinitions
    : public NamedFieldCollection<CMRunningTotalFieldDefinitions, IRunningTotalFieldDefinitions,
                                  FieldKind::RunningTotal> {
 public:
  using NamedFieldCollection::NamedFieldCollection;
  Result<RDFieldDefinition*> Add(Ready, const std::string& name);  // The new field has no settings yet.
};

class CMGroupNameFieldDefinitions
    : public FieldCollection<CMGroupNameFieldDefinitions, IGroupNameFieldDefinitions, FieldKind::GroupName> {
 public:
  using FieldCollection::FieldCollection;
};

class CMSummaryFieldDefinitions
    : public FieldCollection<CMSummaryFieldDefinitions, ISummaryFieldDefinitions, FieldKind::Summary> {
 public:
  using FieldCollection::FieldCollection;
  // Level 0 is the report, 1 its outermost group. The last argument is the operation's second field or its N;
  // for a percentage, the level of the whole. An equal summary is not made twice.
  Result<RDFieldDefinition*> Add(Ready, int32_t groupLevel, const FieldArgument&, VRSummaryType,
                                 const VARIANT& secondFieldOrFactor);
  Status Delete(Ready, const VARIANT& index);  // by a position from 1, or as formulas write it
};

}  // namespace vr
