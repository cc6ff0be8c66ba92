// The keys by which a report's records or groups are ordered.
#pragma once
#include "automation/served/collection.h"
#include "automation/served/field_argument.h"
#include "report/definition/sort_field.h"
#include "served/ISortField.h"
#include "served/ISortFields.h"

namespace vr {

class RDSortFieldProxy : public Faces<RDSortFieldProxy, ProxyOf<RDSortField>, ISortField> {
 public:
  using Faces::Faces;
  VRSortDirection SortDirection() const { return object().GetDirection(); }
  Status SetSortDirection(Ready, VRSortDirection);
  RDFieldDefinition* Field() const { return object().GetField(); }
  Status SetField(Ready, const FieldArgument&);

 private:
  void changed();
};

class CMSortFields : public Collection<CMSortFields, ISortFields> {
 public:
  enum Kind { OfGroups, OfRecords };
  CMSortFields(RDReportDocument& report, Kind kind) : Collection(report), kind_(kind) {}

  int32_t Count() const;
  Result<RDSortField*> Item(int32_t index) const;
  Status Add(Ready, const FieldArgument&, VRSortDirection);
  Status Delete(Ready, int32_t index);

 private:
  const QMOwnerArray<RDSortField>& list() const;
  Kind kind_;
};

}  // namespace vr
