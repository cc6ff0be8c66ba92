// A new table in a SQLite file or on a PostgreSQL server, with a row for each record. A report that shows
// nothing but cross-tabs has a row for each of theirs. There is no file to deliver.
#include "plugins/database/common/cells/failure.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/k7modbc/grid_table.h"
#include "plugins/export/k7modbc/new_table.h"
#include "plugins/export/k7modbc/table_dialog.h"

namespace vr {
namespace {

// Texts in the resources.
constexpr uint32_t kNoTableName = 50446, kNoColumns = 50447;

std::string textOrEmpty(const char* text) {
  return text ? text : "";
}

class DatabaseTable : public TableJob {
 public:
  explicit DatabaseTable(const FormatJobRequest& request)
      : TableJob(request.report, Pictures::Include), options_(request.options.as<ExportTableOptions>()) {
    hasFiles = false;
  }

  void start() override {
    if (textOrEmpty(options_.tableName).empty()) throw ExportFailure(kNoTableName, {});
    if (columns().empty() && !hasGrids()) throw ExportFailure(kNoColumns, {});
    source_ = sql::resolveDataSource({.server = textOrEmpty(options_.dataSource),
                                      .user = textOrEmpty(options_.userId),
                                      .password = textOrEmpty(options_.password)});
    std::vector<NewColumn> made;
    for (const TableColumn& column : columns())
      made.push_back({column.name, typeOf(column), column.isPicture});
    if (!made.empty()) createTable(made);
  }
  void finish() override {
    TableJob::finish();
    if (!table_) {
      if (gridTable_.columns().empty()) throw ExportFailure(kNoColumns, {});
      createTable(gridTable_.columns());
      gridTable_.writeTo(*table_);
    }
    table_->commit();
  }

 private:
  // Groups of a number may be called "Few" and "Others".
  ExportValueType typeOf(const TableColumn& column) const {
    const ExportGroupInfo* group = column.field ? groupNamedBy(*column.field, report()) : nullptr;
    return group && group->hasOwnNames ? ExportValueType::Text : column.type;
  }
  void createTable(const std::vector<NewColumn>& made) {
    const std::string name = textOrEmpty(options_.tableName);
    if (source_.hasDriver(sql::kPostgresDriver))
      table_ = newPostgresTable(source_, name, made);
    else if (source_.hasDriver(sql::kSqliteDriver))
      table_ = newSqliteTable(source_.database, name, made);
    else
      throw ExportFailure(textId::sqlUnknownBackEnd, {source_.driver});
  }

  // A table that has a row for each record takes no cross-tabs.
  void writeGrid(const ExportReportObjectInfo& grid) override {
    if (!table_) gridTable_.add(job(), grid);
  }
  // A group without a value has an empty name, also where the others are numbers.
  void writeValue(const TableColumn& column, const ExportValue& value) override {
    const bool isNoName = isText(value.type) && !value.length && !isText(typeOf(column));
    table_->add(isNoName ? ExportValue{.isNull = 1} : value);
  }
  void endRow() override { table_->endRow(); }

  const ExportTableOptions& options_;
  sql::DataSource source_;
  std::unique_ptr<NewTable> table_;  // of cross-tabs only at the end, when all their columns are known
  GridTable gridTable_;
};

}  // namespace

const FormatLibrary& formatLibrary() {
  static const OptionsForm options = optionsForm<ExportTableOptions>(
      {offsetof(ExportTableOptions, dataSource), offsetof(ExportTableOptions, userId),
       offsetof(ExportTableOptions, password), offsetof(ExportTableOptions, tableName)});
  static const FormatLibrary library({
      {0, textId::exportDatabaseTable, "", "", ExportFeed::Records, makeFormatJob<DatabaseTable>, &options,
       askForTable},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
