// The values that a field has in the report's database, for dialogs that offer them.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/base/error.h"
#include "values/literal.h"
#include "values/value_order.h"

namespace vr {

class CWnd;
class RDFieldDefinition;

inline constexpr uint32_t kMoreValuesThanRead = 50073;  // a text

struct BrowsedValue {
  std::string text;
  ValueBytes value;          // null for a parameter, and for a member of a cube
  bool isParameter = false;  // The text is the parameter's reference, "{?Since}".
  bool operator==(const BrowsedValue&) const = default;
};
using BrowsedValues = std::vector<BrowsedValue>;

struct BrowseRequest {
  FLLiteralStyle style = FLLiteralStyle::Entry;  // of the texts
  bool parameters = false;                       // The parameters of the field's type come first.
  bool severalValues = false;                    // Parameters that take several values or ranges too.
  bool userAttributes = false;  // Of a cube's dimension the attributes, in place of the selected members.
};

// Whether the field's values have a text at all, and somebody knows them.
bool CanBrowseField(const RDFieldDefinition&);

// Replaces the list by the field's different values, in their order. The user's options limit the records
// that are read and the time for it, and Escape ends the reading: what was found by then is the answer. A
// memo has one empty text. A field that the database does not know, such as a formula, answers
// error::notSupported; the list has its parameters then, and after other failures nothing. `hasAll` tells
// whether nothing ended the reading before the last record.
ErrorCode ReadFieldValues(RDFieldDefinition&, const BrowseRequest&, BrowsedValues&, bool* hasAll = nullptr);

// The different values among those that are added, by the report's order.
class DistinctValues {
 public:
  DistinctValues(FieldType type, StringCompare text);
  ~DistinctValues();
  void Add(const ValueBytes&);
  void Clear();
  // In ascending order. Of values that the order takes for equal, the one that was added first.
  std::vector<ValueBytes> TakeSorted();

 private:
  struct Found;
  std::unique_ptr<Found> found_;
  const FieldType type_;
  const StringCompare text_;
};

}  // namespace vr
