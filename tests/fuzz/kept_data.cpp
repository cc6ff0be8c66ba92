// A report whose saved data are damaged opens, prints and is saved without harm. The input is 1 byte for the
// stream, then a list of changes to it: 2 bytes where, 1 byte what.
#include "support/damaged_report.h"
#include "support/kept_report.h"
#include "whole_report.h"

using namespace vr;

namespace {

constexpr std::string_view kStreams[] = {"DataSourceManager",    "SavedRecordsStream", "FormulaRecordsStream",
                                         "MemoValuesStream",     "TotallerStream",     "DataViewRecordFilter",
                                         "ConstantRecordsStream"};

KeptReport& wholeReport() {
  static KeptReport report;
  report.addGroup(report.field("O.Country"), 0, vrOriginalOrder);
  report.addGroup(report.field("O.City"));
  report.show("O.Note");
  report.show(report.details(), report.addFormula("Before", "BeforeReadingRecords; NumberVar n := 100"));
  report.show(report.details(), report.addFormula("While", "WhileReadingRecords; NumberVar n := n + {O.Id}"));
  for (uint16_t level : {0, 1, 2}) report.showTotal(level);
  report.pages();
  report.select("{O.Amount} > 5");
  report.pages();
  return report;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const ComPtr<IStorage> whole = wholeReport().saveForHost();
  if (!size) return 0;
  const std::string name = streamNamed(*whole, kStreams[data[0] % std::size(kStreams)]);
  const ComPtr<IStorage> damaged = newStorage();
  if (name.empty() || failed(whole->CopyTo(*damaged))) abort();
  replaceStream(*damaged, name, withChanges(bytesOfStream(*whole, name), {data + 1, size - 1}));
  try {
    KeptReport report(damaged);
    for (int run = 0; run < 2; ++run) {
      try {
        report.pages();
      } catch (const std::runtime_error&) {
        // The next run reads the tables.
      }
    }
    report.sortBy("O.Amount");
    report.pages();
    report.saveForHost();
  } catch (const std::runtime_error&) {
    // What is refused does no harm.
  }
  return 0;
}
