#include "database/drivers/sql_params.h"

#include "framework/base/date.h"

using namespace vr;

namespace {

DBParamDesc paramOfType(SQLDataType type, uint32_t columnSize = 5, uint16_t decimalDigits = 2) {
  DBParamDesc param{.sqlType = type, .name = "p", .columnSize = columnSize, .decimalDigits = decimalDigits};
  param.SetValueKind();
  return param;
}

DBParamDesc paramWithText(SQLDataType type, std::string_view text) {
  DBParamDesc param = paramOfType(type);
  REQUIRE(param.ParseValueText(text));
  return param;
}

template <class T>
std::string reportBytes(const T& value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

}  // namespace

TEST_CASE("A parameter reads the texts of its type, and writes them so that they read back") {
  using enum SQLDataType;
  const std::string longest(254, 'x');
  const struct {
    SQLDataType type;
    std::string text, written;
  } cases[] = {
      {Bit, "1", "1"},
      {TinyInt, "0", "0"},
      {TinyInt, "-128", "-128"},
      {TinyInt, "128", "refused"},
      {SmallInt, " +12 ", "12"},
      {Integer, "-2147483648", "-2147483648"},
      {Integer, "abc", "refused"},
      {Integer, "1.5", "refused"},
      {Integer, "", "refused"},
      {BigInt, "9007199254740993", "9007199254740993"},
      {BigInt, "1; DROP", "refused"},
      {Double, "1234.5", "1234.5"},
      {Float, "1e300", "1e+300"},
      {Double, "nan", "refused"},
      {Real, "0.1", "0.1"},
      {Decimal, "-1234.56", "-1234.56"},
      {Decimal, ".5", ".5"},
      {Decimal, " 12.5 ", "12.5"},
      {Decimal, " ", "refused"},
      {Decimal, "1.234", "refused"},
      {Decimal, "123456", "refused"},
      {Decimal, "-12345", "-12345"},  // A sign is no digit.
      {Decimal, "1.2.3", "refused"},
      {Numeric, "123456", "123456"},  // Without a point, a NUMERIC may be longer than its column.
      {Numeric, "123456.7", "refused"},
      {Char, longest, longest},
      {VarChar, longest + "x", "refused"},
      {VarChar, "", "refused"},
      {LongVarChar, longest + longest, longest + longest},
      {Date, "2024-02-29", "2024-02-29"},
      {Date, "2024-2-29", "refused"},
      {Date, "20x4-02-29", "refused"},
      {Time, "07:05:09", "07:05:09"},
      {Timestamp, "2024-02-29 07:05:09.040", "2024-02-29 07:05:09.040"},
      {Timestamp, "2024-02-29 07:05:09", "refused"},
      {SQLDataType(-4), "1", "refused"},
  };
  for (const auto& [type, text, written] : cases) {
    CAPTURE(text);
    DBParamDesc param = paramOfType(type);
    const bool isValid = param.ParseValueText(text, DBParamDesc::Parse::Check);
    CHECK(param.values.empty());
    CHECK(param.ParseValueText(text) == isValid);
    CHECK(param.FormatValueText().value_or("refused") == written);
  }

  DBParamDesc real = paramOfType(Real);
  real.SetValues("");
  CHECK(real.FormatValueText() == "0.0");
  CHECK(paramOfType(SQLDataType(-4)).valueKind == kUnsupportedValueKind);
}

TEST_CASE("A parameter's value goes to the report's form and back") {
  using enum SQLDataType;
  const int32_t leapDay = QMDateToDayNumber(2024, 2, 29);
  const struct {
    SQLDataType type;
    std::string text, inReport;
  } cases[] = {
      {Bit, "1", reportBytes(uint16_t(1))},
      {SmallInt, "-7", reportBytes(-700.0)},
      {Decimal, "0.29", reportBytes(29.0)},
      {Double, "1.1", reportBytes(110.0)},
      {Double, "1045985104479870", reportBytes(1045985104479870e2)},  // held as 104598510447987008
      {Numeric, "3000000000000002", reportBytes(3000000000000002e2)},
      {Real, "0.07", reportBytes(7.0)},
      {VarChar, "Zoë", std::string("Zoë") + '\0'},
      {Date, "2024-02-29", reportBytes(leapDay)},
      {Time, "01:00:01", reportBytes(int32_t(3601))},
      {Timestamp, "2024-02-29 01:00:01.000", reportBytes(DateTime{leapDay, 3601})},
  };
  for (const auto& [type, text, inReport] : cases) {
    CAPTURE(text);
    const DBParamDesc param = paramWithText(type, text);
    CHECK(param.ToReportValue(param.values[0].value) == inReport);
    CHECK(param.FromReportValue(inReport, param.valueKind) == param.values[0].value);
  }

  CHECK(paramOfType(Integer).FromReportValue(reportBytes(250.0), FieldType::Number) ==
        reportBytes(int32_t(2)));
  CHECK_FALSE(paramOfType(TinyInt).FromReportValue(reportBytes(30000.0), FieldType::Number));
  CHECK_FALSE(paramOfType(Date).FromReportValue(reportBytes(kNoDate), FieldType::Date));
  CHECK_FALSE(paramOfType(Date).ToReportValue("x"));
}

TEST_CASE("Only a parameter that accepts null becomes null") {
  DBParamDesc param = paramWithText(SQLDataType::VarChar, "a");
  param.SetNull();
  CHECK(param.FormatValueText() == "a");

  param.SetNull(DBParamDesc::Null::Force);
  CHECK(param.IsNull());
  CHECK(param.values.empty());
  CHECK(param.FormatValueText() == "VRWNull");

  REQUIRE(param.ParseValueText("b"));
  CHECK_FALSE(param.IsNull());
  param.SetValues({"VRWNull", 8});
  CHECK(param.IsNull());

  REQUIRE(param.ParseValueText("b"));
  CHECK(param.SetValuesFromList({}, FieldType::String));
  CHECK(param.IsNull());
}

TEST_CASE("A list of the report's values replaces a parameter's, unless one does not fit") {
  DBParamDesc param = paramWithText(SQLDataType::SmallInt, "1");
  const PhysDbParamValue range{reportBytes(200.0), reportBytes(500.0), true, 2}, huge{reportBytes(1e9)};
  CHECK_FALSE(param.SetValuesFromList(std::vector{range, huge}, FieldType::Number));
  CHECK(param.FormatValueText() == "1");

  REQUIRE(param.SetValuesFromList(std::vector{range}, FieldType::Number));
  CHECK(param.FormatValueText() == "2");
  CHECK(param.values[0].end == reportBytes(int16_t(5)));
  CHECK(param.values[0].inclusion == 2);

  DBParamDesc other = param;
  other.name = "renamed";
  CHECK(param.Equals(other));
  other.values[0].isRange = false;
  CHECK_FALSE(param.Equals(other));
}

TEST_CASE("Parameters survive each of the three layouts of drivers") {
  DBParamList params = {paramWithText(SQLDataType::Date, "2024-02-29"), paramOfType(SQLDataType::Integer),
                        paramWithText(SQLDataType::Decimal, "1.5")};
  params[1].SetNull(DBParamDesc::Null::Force);
  {
    DriverParamList lent(params);
    CHECK(DBParamList::CopyFrom(*lent.as<SQLParamList>()).Equals(params));
    CHECK(DBParamList::CopyFrom(*lent.as<SQLParamListA>()).Equals(params));
    CHECK(DBParamList::CopyFrom(*lent.as<SQLParamListB>()).Equals(params));
  }

  // Only the newest layout has room for flags, ranges and several values.
  params[0].flags[0] = 1;
  params[2].values.push_back({.value = {"2", 2}, .end = {"3", 2}, .isRange = true});
  CHECK_FALSE(params[0].HasDefaultFlags());
  DriverParamList lent(params);
  CHECK(DBParamList::CopyFrom(*lent.as<SQLParamListB>()).Equals(params));
  const DBParamList older = DBParamList::CopyFrom(*lent.as<SQLParamListA>());
  CHECK(older[0].HasDefaultFlags());
  CHECK(older[2].values.empty());

  const SQLParamRecordB records[] = {{.name = "good"}, {.size = 4}, {.name = "never reached"}};
  CHECK(DBParamList::CopyFrom(SQLParamListB{records, 3}).size() == 1);
}
