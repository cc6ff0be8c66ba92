// What has been given for one parameter field: one value, several, or ranges.
//
//   record    49 { parameter number, type, ranges, values, range flags, 0, given }
//   archive   parameter number, type, ranges, values, range flags    ranges are stored without their values
//
// The values of ranges are their starts and ends in turn. Older forms end with one value after the type.
#pragma once
#include <span>
#include <vector>

#include "framework/base/object.h"
#include "report/fields/parameter_field.h"

namespace vr {

class RDFieldManagerInterface;
struct PhysDbParamValue;

// A raw value points to the bytes of a value of the field's type. The value lets go of its field, and of all
// that it holds, when the field ends or changes its type or the kinds of values that it takes.
class DSPromptingVarValue : public QMAssociationItem {
 public:
  static constexpr uint8_t kBothBoundsIncluded = vrRangeIncludeLowerBound | vrRangeIncludeUpperBound;
  struct Range {
    ValueBytes start, end;  // An open end may be null.
    uint8_t info = 0;       // VRRangeInfo
    bool operator==(const Range&) const = default;
  };

  explicit DSPromptingVarValue(RDPromptingVarFieldDefinition* = nullptr);  // Also called ConstructForField.
  DSPromptingVarValue(RDPromptingVarFieldDefinition&, const void* raw);
  DSPromptingVarValue(const DSPromptingVarValue&);  // Also called CopyConstruct.
  void CopyFrom(const DSPromptingVarValue&);

  RDPromptingVarFieldDefinition* GetField() const { return field_.get(); }
  // The values go when the field differs from them in whether it takes ranges.
  void SetField(RDPromptingVarFieldDefinition*);
  bool RefersTo(const void* fieldId) const override;  // The id has 16 bits.
  bool IsRangeKind() const { return rangeKind_; }

  // ---- Giving values. Unless the field allows several, a new one takes the place of the old. Without a
  // field nothing is added.

  void SetSingleValue(const void* raw);
  // Null adds nothing, but counts as given. For a field of ranges it is the range from the value to itself.
  void AddValue(const void* raw);
  // A field without ranges answers error::notSupported.
  ErrorCode AddRange(const void* start, const void* end, uint8_t rangeInfo);
  void RemoveAllValues();
  // What it holds counts as the answer, be it nothing.
  void MarkGiven() { valuesSet_ = true; }
  bool IsGiven() const { return valuesSet_; }
  // Nothing uses the field now: runs know nothing of the value, which stays for when something does.
  bool waitsForUse = false;

  // ---- What it holds. Past the end, and of the other kind, these answer null.

  size_t GetDiscreteCount() const { return rangeKind_ ? 0 : values_.size(); }
  const void* GetDiscreteValue(size_t) const;
  size_t GetRangeCount() const { return rangeKind_ ? values_.size() : 0; }
  const Range* GetRange(size_t) const;

  bool IsSameValues(const DSPromptingVarValue&) const;
  size_t GetHash() const;    // Same values have the same.
  bool IsNullValue() const;  // Null has been given, and the field allows it.
  // Whether the field is in use, and a run can do with what is held.
  bool IsComplete(bool valueRequired) const;

  // ---- The exchange with the database. The bytes are those of the field's type; null is the empty list.

  std::vector<PhysDbParamValue> BuildDriverValues() const;
  void SetFromDriverValues(std::span<const PhysDbParamValue>);
  // Takes what the report's database has for its parameter. Does nothing when that knows none.
  void TakeDatabaseValues();

  // ---- Stored forms, of a value that has a field. What the field no longer takes is dropped when it is
  // read.

  // A field that the stream's report lacks answers error::unsupportedVersion.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  // Writes or reads, and looks for the field among the given ones. Every failure is
  // error::parameterValueNotLoaded.
  ErrorCode TransferArchive(QMArchive&, const RDFieldManagerInterface&);

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 private:
  struct Stored;

  ValueBytes copyOf(const void* raw) const;
  void add(Range);
  void keep(Range);
  Stored toStored() const;
  ErrorCode takeStored(const Stored&, const RDFieldManagerInterface*);

  FieldReferenceTo<RDPromptingVarFieldDefinition> field_{this, CountedAs::Hold};
  std::vector<Range> values_;  // A discrete value is the range from itself to itself.
  bool rangeKind_ = false;
  bool valuesSet_ = false;  // Something has been given, be it null.
};

}  // namespace vr
