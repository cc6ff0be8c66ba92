// Loading a report that uses every column of 50 tables of 200 columns. The peer is a report of 5 such tables,
// loaded 10 times: a ratio near 1 says that the time grows as the count of columns does.
#include "compare.h"
#include "support/test_report.h"

using namespace vr;

namespace {

constexpr int kColumns = 200, kManyTables = 50, kFewTables = 5;

// A report that is saved once, and loaded again and again.
class WideReport {
 public:
  explicit WideReport(int tableCount) : fieldCount_(tableCount * kColumns) {
    std::deque<TestServer::Table> tables;
    for (int table = 0; table < tableCount; ++table) {
      tables.push_back({"Table" + std::to_string(table)});
      for (int column = 0; column < kColumns; ++column)
        tables.back().columns.push_back({{"Column" + std::to_string(column), FieldType::Number, 8}});
    }
    TestReport report;
    report.database().setTables(tables);
    std::vector<FieldReference> uses;
    for (const TestServer::Table& table : tables)
      for (const TestServer::Column& column : table.columns)
        uses.emplace_back(nullptr, &report.field(table.name + "." + column.name));
    records_ = report.save();
    vr::must(report.database().definition().SaveToReport(copy_.document()));
  }

  void load() {
    vr::must(copy_.load(records_));
    if (copy_.fields().GetFields(FieldKind::Database).size() != fieldCount_) abort();
  }

 private:
  const size_t fieldCount_;
  std::string records_;
  TestReport copy_{TestReport::Empty{}};
};

}  // namespace

int main() {
  WideReport many(kManyTables), few(kFewTables);
  const auto loadFew = [&] {
    for (int round = 0; round < kManyTables / kFewTables; ++round) few.load();
  };
  compare(
      "wide_report", "a tenth, 10 times", [&] { many.load(); }, loadFew);
}
