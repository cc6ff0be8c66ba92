// Reports over real tables, and their records as texts. Goods are in a database on either server:
//
//   id  name       country  price  day         stock
//
// Names differ in letter case and accents, and each column but the first has a null.
#pragma once
#include "engine/datasources/data_source.h"
#include "framework/draw/font_manager.h"
#include "report/bands/layout_edits.h"
#include "report/definition/sort_field.h"
#include "report/objects/field_object.h"
#include "report/sources/data_source_manager.h"
#include "support/linked_tables.h"
#include "support/page_words.h"
#include "support/read_report.h"
#include "support/sample_database.h"
#include "support/test_report.h"

namespace vr {

// Both databases are made on the first call, whichever back end it asks for, and last until the
// process ends. The tests share them, so one that alters the table has to put it back before
// another reads it.
inline const SampleDatabase& goodsOn(BackEnd backEnd) {
  static const auto make = [](BackEnd backEnd) {
    return SampleDatabase(backEnd, R"(
      CREATE TABLE goods(id int, name varchar(20), country varchar(20), price numeric(8, 2), day date, stock int);
      INSERT INTO goods VALUES
        (1, 'Anna',    'Chile',  12.50, '2024-01-31', 3),    (2, 'anna',   'Peru',   0.10, '2024-02-29', 0),
        (3, 'Ångström', 'Chile', 99.99, '2023-12-31', NULL), (4, 'O''Hara', 'Sweden', 7.00, '2024-02-01', 12),
        (5, NULL,      'Peru',   12.50, NULL,         1),    (6, 'Zoë',    NULL,     NULL, '2024-03-01', 5),
        (7, 'zoe',     'chile',  -3.25, '2024-01-01', 3),    (8, 'Bo',     'Sweden', 50.00, '2024-01-15', 8),
        (9, 'Anna',    'Sweden', 12.50, '2022-07-04', 2),    (10, '',      'Åland',   1.00, '2024-12-24', 4);)");
  };
  // The order has to match the index below, where the comparison gives 0 for Sqlite and 1 for
  // Postgres.
  static const SampleDatabase databases[] = {make(BackEnd::Sqlite), make(BackEnd::Postgres)};
  return databases[backEnd == BackEnd::Postgres];
}

// A report over real tables, which are to be added.
struct LinkedReport : TestReport {
  LinkedReport() { database().setTables({}); }
  // open() runs in the initializer list, before source and words exist, so it may use only what
  // the base holds. The default initializer of tables is skipped here, so the database has to come
  // from the opened document.
  explicit LinkedReport(const std::string& path) : TestReport(Empty{}), tables(open(path)) {}

  RDFieldDefinition& show(RDFieldDefinition& field, RDSection* in = nullptr) {
    RDSection& section = in ? *in : details();
    LogicalFont* font = definition().GetFontManager()->GetFont({.face = "Arial", .size = 180});
    InsertObject(definition(), std::make_unique<RDFieldObject>(&section, &field, font), section,
                 {0, 0, 900, 200});
    return field;
  }
  RDFieldDefinition& show(std::string_view name) { return show(field(name)); }
  // Level 0 is the report itself and groups count from 1, whereas GetGroupAreaPair counts from 0:
  // footer(1) belongs to GetGroupAreaPair(0). Only the first section is given.
  RDSection& footer(uint16_t level) const {
    return *definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0];
  }
  void select(std::string condition) {
    must(definition().SetSelectionFormula(*definition().GetRecordSelectionFormula(), std::move(condition),
                                          FLSyntax::Vantrel));
  }
  // Each call appends to the sort fields, so the first call gives the leading one.
  void sortBy(std::string_view name, VRSortDirection direction = vrAscendingOrder) {
    definition().SetRecordSortField(definition().GetRecordSortFields().GetSize(),
                                    std::make_unique<RDSortField>(&field(name), direction));
  }
  // The first n by the totals of a column, then the others, with hidden details.
  void groupByTop(uint16_t n, std::string_view column, std::string_view totalled, VRSortDirection direction,
                  bool serverGroups) {
    definition().SetPerformGroupingOnServer(serverGroups);
    RDGroupOptions options(&field(column));
    options.SetTopOrBottomN(n, /*discardOthers=*/false);
    // The group has to exist before the total, which is a summary at level 1, and the total before
    // the sort field that ranks the groups by it.
    addGroup(field(column)).SetGroupCondition(options);
    RDFieldDefinition& total = show(summary(field(totalled), 1), &footer(1));
    definition().SetGroupSortField(0, std::make_unique<RDSortField>(&total, direction));
    details().GetArea()->GetOptions().edit().hideForDrillDown = true;
  }

  // A null becomes "-". Numbers come out in hundredths, as the engine holds them, and are rounded:
  // the id 1 reads "100" and a price of 12.50 reads "1250".
  static std::string text(DSRecordReader& reader, RDFieldDefinition& field) {
    Ref<DSDataValue> value;
    const void* bytes = nullptr;
    must(reader.GetValue(field, RecordSlot::Current, value));
    if (value) must(value->GetValuePtr(bytes));
    if (!bytes) return "-";
    return field.IsNumeric() ? std::to_string(std::lround(DSDataValue::ToDouble(field.GetValueType(), bytes)))
                             : std::string(valueText(bytes));
  }
  // The values of each record; a "|" stands before the first record of a group.
  static std::string textOf(DSDataSourceBase& source, std::vector<RDFieldDefinition*> values) {
    // A space follows each value, also the last one, so id 3 alone in a group before ids 1 and 7
    // gives "300 | 100 700 ". A source without records gives an empty text.
    auto reader = makeRef<DSRecordReader>(source);
    std::string all;
    for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext())) {
      if (reader->StartsGroup() && !reader->IsFirstRecord()) all += "| ";
      for (RDFieldDefinition* value : values) all += text(*reader, *value) + " ";
    }
    return all;
  }
  std::string read(std::vector<RDFieldDefinition*> values) {
    must(readReport(document(), source));
    return textOf(*source, std::move(values));
  }
  std::string pages() { return words.ofSource(*source); }  // Read it first.
  // What a drill-down into the group shows, and into each of those around it before.
  std::string textOfGroup(const GroupPath& path, std::vector<RDFieldDefinition*> values) {
    // One slot for the report and one for each level. Each level's source is found through the one
    // above it, and all of them stay in use until the text is made. An empty path reads the report
    // itself.
    std::vector<DataSourceUse> opened(path.count + 1u);
    opened[0].Set(source.get());
    for (uint16_t level = 1; level <= path.count; ++level) {
      DSDataSource::DrillDown group;
      must(opened[level - 1]->AskGroupNodeByPath(path.first(level), group));
      open(DSDataSourceParameters(&document(), std::move(group)), opened[level]);
    }
    return textOf(*opened.back(), std::move(values));
  }
  DBDatabaseDefinition& open(const std::string& path) {
    must(document().OpenDocumentFile(path, QMDoc::OpenToEdit));
    return definition().GetDatabaseDefinition();
  }
  // The source is put into use as soon as it is known, so that it is held while it is prepared and
  // read.
  void open(const DSDataSourceParameters& parameters, DataSourceUse& use) {
    DSDataSourceManager& manager = *document().GetDataSourceManager();
    DSDataSourceBase* opened = nullptr;
    must(manager.GetDataSource(parameters, opened));
    use.Set(opened);
    must(manager.PrepareDataSources(opened, {}));
    use.Set(opened);
    must(opened->ReadAllRecords(nullptr));
  }

  LinkedTables tables{definition().GetDatabaseDefinition()};
  // Members are destroyed in reverse order, so words and source go before tables and the base.
  DataSourceUse source;
  PageWords words;
};

inline void addTable(LinkedTables& tables, const SampleDatabase& from, const std::string& name) {
  tables.addServerTable(name, from.isSqlite() ? sqliteLogOn(from.server()) : postgresLogOn(from.server()));
}
inline void addGoods(LinkedTables& tables, BackEnd backEnd) {
  addTable(tables, goodsOn(backEnd), "goods");
}

struct GoodsReport : LinkedReport {
  explicit GoodsReport(BackEnd backEnd, bool serverHelps = true) {
    // The table has to be there before show() can find its field.
    addGoods(tables, backEnd);
    database().options().useIndexForSpeed = serverHelps;
    show("goods.id");
  }
  // Hides the base's read with a list of values, which callers then have to name as
  // LinkedReport::read.
  std::string read() { return LinkedReport::read({&field("goods.id")}); }
};

// Goods by country, with hidden details: the server may form the groups.
struct GoodsByCountry : GoodsReport {
  GoodsByCountry(BackEnd backEnd, bool serverGroups) : GoodsReport(backEnd) {
    definition().SetPerformGroupingOnServer(serverGroups);
    addGroup(field("goods.country"));
    details().GetArea()->GetOptions().edit().hideForDrillDown = true;
  }
};

}  // namespace vr
