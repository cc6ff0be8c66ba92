// Whoever picks a value from a list selects the records that have it, and a server selects the same ones as
// the report.
#include <map>
#include <set>

#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "server_report.h"
#include "support/seeds.h"
#include "support/xbase_tables.h"
#include "together/chance.h"
#include "values/literal.h"

using namespace vr;

namespace {

constexpr int kRows = 16;
constexpr const char* kColumns[] = {"rate", "price", "day", "name"};

// One row of random values, kept as text so that the same digits go into the SQL statement and
// into the xBase file.
struct RandomRow {
  std::string rate, price, day, name;  // as databases write them, without quotes

  explicit RandomRow(Chance& chance) {
    // Names that are easily taken for each other or misread: other letter case, "ö" as one
    // character or as "o" with a combining mark, a quote that SQL must double, and the pattern
    // signs % and *.
    constexpr const char* kNames[] = {"a", "A", "O'Hara", "Zoë", "zoë", "Zoe\u0308", "50%", "x*y", "ß", "가"};
    // Picks from -most up to one step below most. For number(2, 3) there are 4000 steps of 0.001,
    // so the result lies between -2.000 and 1.999.
    const auto number = [&](int most, int decimals) {
      const double steps = std::pow(10, decimals);
      return formatNumber((double(chance.below(size_t(2 * most * steps))) / steps) - most, decimals, true);
    };
    // 3 to 6 decimals. Few such fractions are exact in a double, so a picked rate must find its
    // record although the stored value is only near the written one.
    rate = number(2, 3 + int(chance.below(4)));
    price = number(2000, 4);
    day = isoDate(QMDayNumberToDate(QMDateToDayNumber(1990, 1, 1) + int32_t(chance.below(20'000))));
    name = chance.any(kNames);
  }
};

// Doubles the quotes within a text and puts it in quotes: O'Hara becomes 'O''Hara'. Serves SQL
// statements as well as the text literals of formulas.
std::string inSql(std::string text) {
  QMString::Replace(text, "'", "''");
  return "'" + text + "'";
}

// Runs conditions on one report and notes the columns of each record found as formula literals,
// the form in which a picked value goes into the next condition.
struct PickedValues {
  explicit PickedValues(LinkedReport& report) : report_(report) {
    for (const char* name : {"id", "rate", "price", "day", "name"}) report.show("t." + std::string(name));
  }

  // The records' IDs. The values of the columns are left as literals.
  std::set<std::string> idsWhere(const std::string& condition) {
    report_.select(condition);
    DataSourceUse source;
    must(readReport(report_.document(), source));
    const auto reader = makeRef<DSRecordReader>(*source);
    must(reader->Open({}));
    std::set<std::string> ids;
    for (; !reader->IsEndOfData(); must(reader->ReadNextForPage(nullptr))) {
      const std::string id = LinkedReport::text(*reader, report_.field("t.id"));
      ids.insert(id);
      for (const char* column : kColumns) literals[id][column] = literalOf(*reader, column);
    }
    return ids;
  }

  std::map<std::string, std::map<std::string, std::string>> literals;

 private:
  std::string literalOf(DSRecordReader& reader, const std::string& column) const {
    RDFieldDefinition& field = report_.field("t." + column);
    Ref<DSDataValue> value;
    // Stays null where the record has no value, and is passed on as such.
    const void* bytes = nullptr;
    must(reader.GetValue(field, RecordSlot::Current, value));
    if (value) must(value->GetValuePtr(bytes));
    const FieldType type = field.GetValueType();
    const std::string literal = FLValue::WriteFormulaLiteral(type, bytes, FLLiteralStyle::Generated);
    return type == FieldType::String ? inSql(literal) : literal;
  }

  LinkedReport& report_;
};

// Builds one of eight conditions at random. `other` may be less than `value` or equal to it, so a
// range can be upside down; what counts is that server and report treat it alike.
std::string anyCondition(Chance& chance, const std::string& field, const std::string& value,
                         const std::string& other) {
  const std::string conditions[] = {field + " = " + value,
                                    "not (" + field + " = " + value + ")",
                                    field + " in [" + value + ", " + other + "]",
                                    field + " >= " + value,
                                    field + " < " + value,
                                    field + " in " + value + " to " + other,
                                    field + " in " + other + " to_ " + value,
                                    field + " = " + value + " or " + field + " > " + other};
  return chance.any(conditions);
}

void checkPicked(Chance& chance, LinkedReport& report) {
  PickedValues picked(report);
  picked.idsWhere("");
  // A copy, because idsWhere() writes to picked.literals again while the loop below goes through
  // these values.
  const auto all = picked.literals;
  // With too few records the loop would check little or nothing and still pass.
  REQUIRE(all.size() == kRows);
  for (const auto& [id, values] : all)
    for (const char* column : kColumns) {
      const std::string field = "{t." + std::string(column) + "}", &value = values.at(column);
      // At most 15 steps from the first of the 16 records, so the iterator stays within the map.
      const std::string& other = std::next(all.begin(), chance.below(kRows))->second.at(column);
      const std::string condition = anyCondition(chance, field, value, other);
      CAPTURE(condition);
      std::set<std::string> found[2];
      for (const bool serverHelps : {false, true}) {
        // This option decides whether the server may select.
        report.definition().GetDatabaseDefinition().options().useIndexForSpeed = serverHelps;
        found[serverHelps] = picked.idsWhere(condition);
      }
      CHECK(found[true] == found[false]);
      // Only a plain equality is sure to find the record that the value came from; "not" or "<"
      // may rightly leave it out.
      if (condition == field + " = " + value) CHECK(found[true].contains(id));
    }
}

}  // namespace

TEST_CASE("A value that is picked selects its records, on a server too") {
  forEachSeed({1}, [](uint32_t seed) {
    Chance chance(seed);
    std::string sql =
        "CREATE TABLE t(id int, rate double precision, price numeric(14, 4), day date, name varchar(12));";
    std::vector<std::string> fileRows;
    for (int id = 1; id <= kRows; ++id) {
      const RandomRow row(chance);
      sql += "INSERT INTO t VALUES (" + std::to_string(id) + ", " + row.rate + ", " + row.price + ", " +
             inSql(row.day) + ", " + inSql(row.name) + ");";
      // In the file all records share one name, so there equality on the name finds all 16.
      fileRows.push_back(std::to_string(id) + "|" + row.rate + "|" + row.price + "|" + row.day + "|Zoë");
    }
    // `chance` runs on from one server to the next, so the rows stay the same while the conditions
    // differ.
    for (const BackEnd backEnd : kBackEnds) {
      CAPTURE(int(backEnd));
      const SampleDatabase database(backEnd, sql);
      LinkedReport report;
      addTable(report.tables, database, "t");
      checkPicked(chance, report);
    }
    const TestFolder folder;
    writeXBaseTable(folder / "t.dbf",
                    {"id N(4,0); rate N(12,8); price N(14,4); day D; name C(12)", fileRows});
    LinkedReport report;
    report.tables.addFile("t", folder / "t.dbf");
    checkPicked(chance, report);
  });
}
