#include "report/commands/fields/report_settings.h"
#include "report/commands/fields/sort_records.h"
#include "report/definition/sort_field.h"
#include "support/edits/edits.h"

namespace vr {
namespace {

using FieldCommand = std::unique_ptr<QMCommand>;

RDFieldDefinition& anyColumn(const EditedReport& report, Choices& choices) {
  static constexpr const char* kColumns[] = {"Orders.Id", "Orders.Amount", "Customers.Name", "Orders.Date"};
  return report.field(choices.from(kColumns));
}

FieldCommand setMargins(EditedReport& report, Choices& choices) {
  auto margin = [&] {
    return choices.oneIn(3) ? PageMargins::kNotSet : choices.between(0, 2000);
  };
  return std::make_unique<SetPageMarginsCommand>(report.document(),
                                                 PageMargins{margin(), margin(), margin(), margin()});
}

FieldCommand setDate(EditedReport& report, Choices& choices) {
  return std::make_unique<SetReportDateCommand>(
      report.document(),
      ReportDate{choices.between(2451545, 2460000), choices.between(0, 86399), choices.oneIn(2)});
}

FieldCommand sortRecords(EditedReport& report, Choices& choices) {
  QMOwnerArray<RDSortField> sorts;
  for (int32_t left = choices.between(0, 3); left > 0; --left)
    sorts.Add(std::make_unique<RDSortField>(&anyColumn(report, choices),
                                            choices.oneIn(2) ? vrAscendingOrder : vrDescendingOrder));
  std::vector<const RDSortField*> all;
  for (auto& sort : sorts) all.push_back(sort.get());
  return std::make_unique<SortRecordsCommand>(report.document(), all);
}

constexpr EditRow kRows[] = {
    {"set margins", setMargins},
    {"set the print date", setDate},
    {"sort records", sortRecords},
};

}  // namespace

std::span<const EditRow> fieldEdits() {
  return kRows;
}

}  // namespace vr
