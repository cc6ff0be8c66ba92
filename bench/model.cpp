// The report model: saving and loading against SQLite, formats against the bare costs, names against a hash
// map.
#include <sqlite3.h>

#include <QGuiApplication>
#include <chrono>
#include <cstdio>
#include <unordered_map>

#include "report/bands/section_layout.h"
#include "report/formats/field_format.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Runs three independent measurements, each on a report built for it, and prints the peer's best
// time divided by ours. The helpers run each side kRounds times, so the work handed to them must
// bear repetition. In the storing part order matters: the saving rounds fill the byte string and
// the tables that the loading rounds then read. The other two parts loop kTimes over one cheap
// call to make it measurable.
constexpr int kFormulas = 5000, kSections = 500, kFormats = 20000, kNames = 10000, kTimes = 1000000,
              kRounds = 5;

// Takes the fastest round, since other load on the machine can only add time. 1e9 seconds is
// merely a start that a real round undercuts.
template <class F>
double best(F&& run) {
  double least = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    const auto start = std::chrono::steady_clock::now();
    run();
    least = std::min(least, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return least;
}

// All rounds of ours finish before the first of the peer. A ratio above 1 means that ours is
// faster: 0.02 s against the peer's 0.05 s prints 2.50.
template <class Ours, class Peer>
void compare(const char* bench, const char* peerName, Ours&& runOurs, Peer&& runPeer) {
  const double ours = best(runOurs), peer = best(runPeer);
  printf("bench %s ratio %.2f (ours %.4f s, %s %.4f s)\n", bench, peer / ours, ours, peerName, peer);
}

template <class T>
void keep(const T& value) {
  // Emits no instruction, but the compiler must assume that the value is read here through its
  // address, so it can't drop the work that made it.
  asm volatile("" : : "r"(&value) : "memory");
}

// Rows of one table in memory, with a column for each value.
class Table {
 public:
  using Value = std::variant<int64_t, std::string>;
  using Row = std::vector<Value>;

  // Takes its column count from the first row, so rows must not be empty. Three values give the
  // columns c0, c1, c2 and the places ?, ?, ?. The columns have no type, so SQLite stores integers
  // and texts as they are bound.
  Table(sqlite3* database, std::string name, std::vector<Row> rows)
      : database_(database), name_(std::move(name)), rows_(std::move(rows)) {
    std::string columns;
    for (size_t i = 0; i < rows_[0].size(); ++i) {
      columns += (i ? ", c" : "c") + std::to_string(i);
      places_ += i ? ", ?" : "?";
    }
    execute("create table " + name_ + " (" + columns + ")");
  }

  void write() {
    // Old rows go first, so each round ends with the same count, which read() checks. The
    // transaction opened here spans all inserts, which would otherwise commit one by one.
    execute("begin; delete from " + name_);
    const Statement insert = prepare("insert into " + name_ + " values (" + places_ + ")");
    for (const Row& row : rows_) {
      // SQLite counts parameters from 1. SQLITE_STATIC makes it use the text in place, which holds
      // because rows_ doesn't change before the step.
      for (int i = 0; i < int(row.size()); ++i)
        if (auto* text = std::get_if<std::string>(&row[i]))
          sqlite3_bind_text(insert.get(), i + 1, text->data(), int(text->size()), SQLITE_STATIC);
        else
          sqlite3_bind_int64(insert.get(), i + 1, std::get<int64_t>(row[i]));
      sqlite3_step(insert.get());
      // A statement that has been stepped takes new bindings only after a reset.
      sqlite3_reset(insert.get());
    }
    execute("commit");
  }

  void read() {
    const Statement select = prepare("select * from " + name_);
    std::vector<Row> rows;
    while (sqlite3_step(select.get()) == SQLITE_ROW) {
      Row& row = rows.emplace_back(rows_[0].size());
      // The first row decides how each column is read, so a column must hold the same kind of
      // value in all rows.
      for (int i = 0; i < int(row.size()); ++i)
        if (std::holds_alternative<std::string>(rows_[0][i]))
          row[i] = reinterpret_cast<const char*>(sqlite3_column_text(select.get(), i));
        else
          row[i] = int64_t(sqlite3_column_int64(select.get(), i));
    }
    if (rows.size() != rows_.size()) abort();
  }

 private:
  using Statement = std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)>;
  Statement prepare(const std::string& sql) {
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(database_, sql.c_str(), -1, &statement, nullptr)) abort();
    return {statement, sqlite3_finalize};
  }
  void execute(const std::string& sql) {
    if (sqlite3_exec(database_, sql.c_str(), nullptr, nullptr, nullptr)) abort();
  }

  sqlite3* database_;
  std::string name_, places_;
  std::vector<Row> rows_;
};

// Each row ends with a place for each of its formulas.
Table::Row withReferences(Table::Row row, size_t count) {
  // A section's 19 values with 11 places, like a format's 16 with 14, make 30 columns.
  row.resize(row.size() + count, Table::Value(-1));
  return row;
}

void compareStoring() {
  TestReport report;
  std::vector<Table::Row> formulaRows, sectionRows, formatRows;
  for (int i = 0; i < kFormulas; ++i) {
    const std::string name = "Formula " + std::to_string(i), text = "{Orders.Amount} * " + std::to_string(i);
    report.addFormula(name, text);
    formulaRows.push_back({name, 6, 8, "", text, 0, 0, 0});
  }
  RDAreaPair& details = *report.details().GetArea()->GetAreaPair();
  for (int i = 1; i <= kSections; ++i) {
    report.definition().InsertSection(details.CreateSection(true, uint16_t(i)));
    sectionRows.push_back(withReferences(
        {"Section" + std::to_string(i), 220, i, 4, 1, 1, 1, 1, 0, 0, 1, 0, 0, 0, 0, -1, 1, 0, 0}, 11));
  }
  std::vector<RDNumericFieldFormat> formats(kFormats);
  for (int i = 0; i < kFormats; ++i) {
    formats[i].edit().SetDecimalPlaces(uint16_t(i % 4));
    formatRows.push_back(
        withReferences({0, 1, 1, 1, i % 4, 9, 0, 0, 0, ",", ".", "$", 1, 0, 0, "<Default Format>"}, 14));
  }

  sqlite3* database = nullptr;
  sqlite3_open(":memory:", &database);
  Table tables[] = {{database, "formulas", std::move(formulaRows)},
                    {database, "sections", std::move(sectionRows)},
                    {database, "formats", std::move(formatRows)}};
  std::string bytes;
  auto save = [&](QMTSLVStream& stream) {
    must(report.definition().SaveTSLV(stream));
    for (RDNumericFieldFormat& format : formats) must(format.SaveTSLV(stream));
    return ErrorCode{};
  };
  compare(
      "model_save", "SQLite", [&] { must(report.write(bytes, save)); },
      [&] { std::ranges::for_each(tables, &Table::write); });
  TestReport copy{TestReport::Empty{}};
  auto load = [&] {
    std::vector<RDNumericFieldFormat> read(kFormats);
    must(copy.read(bytes, [&](QMTSLVStream& stream) {
      must(RDReportDefinition::LoadTSLV(copy.document(), stream));
      for (RDNumericFieldFormat& format : read) must(format.ReadTSLV(stream));
      return copy.definition().FinishLoading();
    }));
  };
  compare("model_load", "SQLite", load, [&] { std::ranges::for_each(tables, &Table::read); });
  // SQLite closes only when no statement is left. write() and read() have finalised theirs on
  // return, and destroying the tables later doesn't touch the database.
  sqlite3_close(database);
}

void compareResolving() {
  TestReport report;
  const auto reader = report.reader();
  const FormulaContext context{reader.get()};
  RDNumericFieldFormat format;
  // Captures the format by reference, so the second comparison times the same loop after
  // SetFormula has changed it.
  auto resolve = [&] {
    for (int i = 0; i < kTimes; ++i) {
      std::shared_ptr<const RDNumericFieldFormatInstance> values;
      must(format.Evaluate(context, values));
      keep(values);
    }
  };
  compare("model_format_plain", "shared_ptr", resolve, [&] {
    for (int i = 0; i < kTimes; ++i) keep(std::shared_ptr(format.values()));
  });

  RDFormulaFieldDefinition* formula =
      report.conditional(kNumberAttribute, "if {Orders.Amount} > 100 then 0 else DefaultAttribute");
  format.SetFormula(NumericAttribute::DecimalPlaces, formula);
  compare("model_format_one_formula", "formula", resolve, [&] {
    for (int i = 0; i < kTimes; ++i) must(formula->Evaluate(context, FLRunValue::Number(200)));
  });
}

void compareFinding() {
  TestReport report;
  std::vector<std::string> names;
  std::unordered_map<std::string, RDFormulaFieldDefinition*> map;
  for (int i = 0; i < kNames; ++i) {
    names.push_back("Formula " + std::to_string(i));
    map[names.back()] = &report.addFormula(names.back(), "1");
  }
  // Each name is looked up kTimes / kNames = 100 times a round. The check for null also makes use
  // of each result.
  auto findAll = [&](auto find) {
    return [&names, find] {
      for (int i = 0; i < kTimes; ++i)
        if (!find(names[i % kNames])) abort();
    };
  };
  compare("model_formula_by_name", "unordered_map",
          findAll([&](auto& name) { return report.fields().FindFormulaFieldByName(name); }),
          findAll([&](auto& name) { return map.find(name)->second; }));
}

}  // namespace

int main(int argc, char** argv) {
  // The last 0 keeps a platform that the environment already names. This must come before
  // QGuiApplication, which picks its platform on construction.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  QGuiApplication application(argc, argv);
  compareStoring();
  compareResolving();
  compareFinding();
}
