// The parameters of a stored procedure, as a driver describes them, with the values that the report passes.
//
// A value is held in the form of its SQL type (see SQLDataType), which is the form that drivers take.
#pragma once
#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "database/drivers/sql_blocks_api.h"
#include "values/field_type.h"

namespace vr {

// The value kind of a parameter whose SQL type has no counterpart in reports.
inline constexpr FieldType kUnsupportedValueKind = FieldType(250);

// One value, or a range. The strings hold bytes; a text includes its terminator.
struct PhysDbParamValue {
  std::string value, end;
  bool isRange = false;
  uint8_t inclusion = 0;  // Which bounds the range includes (VRRangeInfo).
};

// Whether these are the eight bytes of "VRWNull" and its terminator, which stand for a null value.
bool IsNullValueText(std::string_view bytes);

struct DBParamDesc {
  using Flags = std::array<uint16_t, 8>;
  static constexpr Flags kDefaultFlags = {0, 1, 0, 0, 0, 1, 0, 0};

  SQLDataType sqlType = SQLDataType::Unknown;
  std::string name;
  uint32_t columnSize = 0;  // For NUMERIC and DECIMAL, the most digits.
  uint16_t decimalDigits = 0;
  FieldType valueKind = FieldType::Unknown;
  bool nullAllowed = false, isNull = false;
  Flags flags = kDefaultFlags;  // The driver's own.
  std::vector<PhysDbParamValue> values;
  uint32_t extra = 0;  // It is not 0 when the data source prompts for the value itself.

  // Copies of a driver's records. They answer nothing for a record that is too short or marked as failed.
  static std::optional<DBParamDesc> From(const SQLParamRecord&);
  static std::optional<DBParamDesc> From(const SQLParamRecordA&);
  static std::optional<DBParamDesc> From(const SQLParamRecordB&);

  // Sets the value kind from the SQL type.
  void SetValueKind();

  enum class Null { IfAllowed, Force };
  // Removes the values and makes the parameter null. Force makes it accept null first.
  void SetNull(Null = Null::IfAllowed);
  bool IsNull() const { return nullAllowed && isNull; }
  bool HasDefaultFlags() const;

  // Makes these bytes the only value of the parameter. The null text makes a parameter null that accepts it.
  void SetValues(std::string_view bytes);
  // Takes converted copies of values in the report's form; none makes a parameter null that accepts it.
  // Answers false and changes nothing when one of them does not fit the SQL type.
  bool SetValuesFromList(std::span<const PhysDbParamValue> reportValues, FieldType kind);

  enum class Parse { Check, Store };
  // Whether the text is a value of the SQL type. With Store, a valid one becomes the only value.
  bool ParseValueText(std::string_view text, Parse = Parse::Store);
  // The first value as ParseValueText reads it, or "VRWNull". Nothing when there is no value.
  std::optional<std::string> FormatValueText() const;

  // Between the bytes of the SQL type and those of the report (values/field_type.h), where the report's
  // are of the parameter's value kind or of `kind`. They answer nothing for a value that does not fit.
  std::optional<std::string> ToReportValue(std::string_view bytes) const;
  std::optional<std::string> FromReportValue(std::string_view reportValue, FieldType kind) const;
  // FromReportValue for both bounds of a value.
  std::optional<PhysDbParamValue> CopyValueEntry(const PhysDbParamValue& reportValue, FieldType kind) const;

  // Compares all but the name and `extra`.
  bool Equals(const DBParamDesc&) const;
  // Values of a type that is not known are never equal.
  static bool ValuesEqual(std::string_view a, std::string_view b, SQLDataType);
};

// The parameters in the order of the procedure's arguments.
struct DBParamList : std::vector<DBParamDesc> {
  using std::vector<DBParamDesc>::vector;

  // Copies of a driver's lists. A record that cannot be copied ends the list.
  static DBParamList CopyFrom(const SQLParamList&);
  static DBParamList CopyFrom(const SQLParamListA&);
  static DBParamList CopyFrom(const SQLParamListB&);

  bool Equals(const DBParamList&) const;
  void SetFlagAll(uint32_t extra);  // Gives every parameter this `extra`.
};

// A parameter list in the three layouts that drivers take. It points into the list, which must outlive it.
class DriverParamList {
 public:
  explicit DriverParamList(const DBParamList&);
  DriverParamList(const DriverParamList&) = delete;

  template <class List>  // SQLParamList, SQLParamListA or SQLParamListB
  List* as() {
    return &std::get<List>(lists_);
  }

 private:
  std::vector<SQLParamRecord> records_;
  std::vector<SQLParamRecordA> recordsA_;
  std::vector<SQLParamRecordB> recordsB_;
  std::vector<std::vector<SQLParamValue>> valuesB_;
  std::tuple<SQLParamList, SQLParamListA, SQLParamListB> lists_;
};

}  // namespace vr
