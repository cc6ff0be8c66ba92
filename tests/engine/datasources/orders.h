// A report over seven orders. Design it, then read.
#pragma once
#include "engine/datasources/data_source.h"
#include "framework/print/printer.h"
#include "report/bands/layout_edits.h"
#include "report/definition/sort_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "support/read_report.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

namespace vr {

// Fixture that holds a SQLite table, the test database that offers it to a report, and the data
// source that reads it. A test designs first and then calls column() or outline(), which open a
// new reader and turn what it gives into one string. open() calls load() only while there is no
// source yet, so a test that edits the design later has to call prepare() or load() itself.
struct Orders : TestReport {
  Orders() {
    // Order 5 has no amount, and order 3 has an empty note, which is not null. The countries
    // alternate so that original order breaks them into six runs.
    db.execute(R"(CREATE TABLE o (id, country, city, cents, day, shipped, note);
                  INSERT INTO o VALUES (1, 'Chile', 'Arica',  1000, '2001-01-15', 1, 'rush'),
                                       (2, 'Peru',  'Lima',    200, '2001-02-20', 0, NULL),
                                       (3, 'Chile', 'Talca',   300, '2001-01-31', 1, ''),
                                       (4, 'Chile', 'Arica',   400, '2001-03-01', 0, NULL),
                                       (5, 'Peru',  'Lima',   NULL, '2001-02-01', 1, NULL),
                                       (6, 'Åland', 'Jomala', 5000, '2001-03-09', 1, NULL),
                                       (7, 'Chile', 'Talca',   700, '2001-01-02', 0, 'late'))");
    database().setColumns(rows);
  }

  SqliteDatabase db;
  // Columns match the table by position, because prepare() selects with *. The cents are read as
  // Amount, so 1000 becomes 10.
  MemoryRows rows{{{"O", "Id", FieldType::Int32s},
                   {"O", "Country", FieldType::String, 7},
                   {"O", "City", FieldType::String, 21},
                   {"O", "Amount", FieldType::Currency},
                   {"O", "Day", FieldType::Date},
                   {"O", "Shipped", FieldType::Boolean},
                   {"O", "Note", FieldType::PersistentMemo}}};
  DataSourceUse use;
  DSDataSource& source() const { return static_cast<DSDataSource&>(*use); }

  // ---- Designing
  RDFieldDefinition& show(RDFieldDefinition& field, RDSection* in = nullptr) {
    RDSection& section = in ? *in : details();
    InsertObject(definition(), std::make_unique<RDFieldObject>(&section, &field, nullptr), section,
                 {0, 0, 900, 200});
    return field;
  }
  RDFieldDefinition& show(std::string_view name) { return show(field(name)); }
  RDFieldDefinition& show(VRSpecialVarType type) { return show(*fields().FindSpecialVarField(type)); }
  // Level 0 is the whole report and level 1 the outermost group, which must have been added before
  // its footer is asked for.
  RDSection& footer(uint16_t level) const {
    return *definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0];
  }
  RDFieldDefinition& showTotal(uint16_t level, VRSummaryType operation = vrSTSum) {
    return show(summary(field("O.Amount"), level, operation), &footer(level));
  }
  void groupByCountryAndCity() {
    addGroup(field("O.Country"));
    addGroup(field("O.City"));
  }
  void selectRecords(std::string condition) { select(definition().GetRecordSelectionFormula(), condition); }
  void selectGroups(std::string condition) { select(definition().GetGroupSelectionFormula(), condition); }

  // ---- Reading
  ErrorCode prepare() {
    // Gives a first run O.Id to read. Once a source is held, a further prepare() inserts nothing.
    if (!use) show("O.Id");
    // Set up once, yet the query runs again whenever the database is read, so rows changed in o
    // after a load appear in the next real reading.
    if (!rows.forEachRow) rows = db.rows("SELECT * FROM o", rows.columns);
    database().setRows(rows);
    return prepareSource(document(), use);
  }
  ErrorCode load(DSReadProgressListener* listener = nullptr) {
    if (auto e = prepare()) return e;
    return use->ReadAllRecords(listener);
  }
  Ref<DSRecordReader> open(SkipLevel skip = {}) {
    if (!use) must(load());
    auto reader = makeRef<DSRecordReader>(*use);
    std::shared_ptr<SharedValueArray> totals;
    // The reader gets its totals before it opens, and is matched with them when it stands on its
    // first record.
    must(use->CreateRunningTotals(totals));
    reader->SetSharedValues(totals);
    must(reader->Open({}, nullptr, nullptr, skip));
    must(reader->MatchSharedValues());
    return reader;
  }

  // Numbers are whole; null is "-".
  static std::string text(DSRecordReader& reader, RDFieldDefinition& field,
                          RecordSlot slot = RecordSlot::Current) {
    Ref<DSDataValue> value;
    const void* bytes = nullptr;
    must(reader.GetValue(field, slot, value));
    if (value) must(value->GetValuePtr(bytes));
    if (!bytes) return "-";
    if (!field.IsNumeric()) return std::string(valueText(bytes));
    // The cast drops the fraction: 10 as a percentage of 24 is 41.67 and gives 41.
    return std::to_string(int64_t(DSDataValue::ToDouble(field.GetValueType(), bytes) / kNumberScale));
  }
  // What `describe` says of each record, from where the reader stands.
  static std::string walk(DSRecordReader& reader, auto describe, SkipLevel skip = {}) {
    std::string all;
    // Describes before it steps, so a reader already at its end gives an empty string, which the
    // erase below leaves as it is.
    for (; !reader.IsEndOfData(); must(reader.ReadNextForPage(nullptr, skip))) all += " " + describe(reader);
    return all.erase(0, 1);
  }
  std::string column(RDFieldDefinition& field, RecordSlot slot = RecordSlot::Current, SkipLevel skip = {}) {
    auto describe = [&](DSRecordReader& reader) {
      // Formulas that run while printing get their value here, once for each record, before the
      // text is taken.
      must(reader.EvaluateSectionFormulas(details()));
      return text(reader, field, slot);
    };
    return walk(*open(skip), describe, skip);
  }
  // "1(4)2": order 4 starts groups from level 1, and ends them from level 2.
  std::string marks(DSRecordReader& reader) const {
    // A record inside its groups shows its number alone. Without groups the first record starts
    // from level 0 and the last ends at 0, as in 0(1 2 3)0.
    return (reader.StartsGroup() ? std::to_string(reader.GetStartLevel()) + "(" : "") +
           text(reader, field("O.Id")) +
           (reader.EndsGroup() ? ")" + std::to_string(reader.GetEndLevel()) : "");
  }
  std::string outline(SkipLevel skip = {}) {
    return walk(
        *open(skip), [&](DSRecordReader& reader) { return marks(reader); }, skip);
  }

 private:
  void select(RDFormulaFieldDefinition* selection, const std::string& condition) {
    must(definition().SetSelectionFormula(*selection, condition, FLSyntax::Vantrel));
  }
};

}  // namespace vr
