// Fields that clients only read: columns of tables, the names of groups, and the report's built-in values.
#pragma once
#include "automation/fields/field_proxy.h"
#include "report/fields/database_field.h"
#include "report/fields/special_fields.h"
#include "served/IDatabaseFieldDefinition.h"
#include "served/IGroupNameFieldDefinition.h"
#include "served/ISpecialVarFieldDefinition.h"

namespace vr {

// Name, from the base, gives the reference that formulas use; the column's name and its table's
// alias are served apart here.
class RDDatabaseFieldDefinitionProxy
    : public Faces<RDDatabaseFieldDefinitionProxy, FieldProxyOf<RDDatabaseFieldDefinition>,
                   IDatabaseFieldDefinition, IFieldDefinition> {
 public:
  using Faces::Faces;
  const std::string& DatabaseFieldName() const { return object().GetName(); }
  const std::string& TableAliasName() const { return object().GetTableAlias(); }
};

class RDGroupNameFieldDefinitionProxy
    : public Faces<RDGroupNameFieldDefinitionProxy, FieldProxyOf<RDGroupNameFieldDefinition>,
                   IGroupNameFieldDefinition, IFieldDefinition> {
 public:
  using Faces::Faces;
  // A group name field answers with GetFormulaName, where a column answers with GetName, so the
  // two strings need not have the same form.
  std::string GroupNameFieldName() const { return object().GetFormulaName(); }
  // The engine's group 0 is the clients' 1, as in the numbers that running totals take for their
  // conditions.
  int16_t GroupNumber() const { return int16_t(object().GetGroupNumber() + 1); }  // from 1
};

class RDSpecialVarFieldDefinitionProxy
    : public Faces<RDSpecialVarFieldDefinitionProxy, FieldProxyOf<RDSpecialVarFieldDefinition>,
                   ISpecialVarFieldDefinition, IFieldDefinition> {
 public:
  using Faces::Faces;
  // The engine's number goes out untranslated, so its type must stay the clients'
  // VRSpecialVarType.
  VRSpecialVarType specialVarType() const { return object().GetSpecialType(); }
};

}  // namespace vr
