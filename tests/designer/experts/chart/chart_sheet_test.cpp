#include "designer/experts/chart/chart_sheet.h"

#include <doctest/doctest.h>

#include "platform/window/script_steps.h"
#include "support/charted_report.h"
#include "support/dialog_look.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kSheet = textId::chartExpert, kDataPage = 16736, kDetailPanel = 22001, kGroupPanel = 16755;

DialogScript onData(DialogScript page) {
  return DialogScript(kSheet).step("data", onPage(std::move(page)));
}

TEST_CASE("the expert proposes the report's groups") {
  ChartedReport report;
  report.showTotal(1);
  report.showTotal(2);
  onData(DialogScript(kDataPage)
             .step("look", looksRight("chart-groups"))
             .step("groups", onPage(DialogScript(kGroupPanel).select(17418, 1))))
      .step("look", looksRight("chart-expert"))
      .press(IDOK)
      .queue();
  auto made = InsertChartWithExpert(nullptr, report.definition());
  CHECK(DialogScript::failures() == "");
  REQUIRE(made);
  CHECK(made->data->GetKind() == ValueGridKind::Group);
  CHECK(made->data->GetConditionCount() == 2);
}

TEST_CASE("a chart of records is put together from the report's fields") {
  ChartedReport report;
  onData(DialogScript(kDataPage).step(
             "records", onPage(DialogScript(kDetailPanel).step("look", looksRight("chart-records")))))
      .step("look", looksRight("chart-detail"))
      .press(IDCANCEL)
      .queue();
  auto made = InsertChartWithExpert(nullptr, report.definition());
  CHECK(DialogScript::failures() == "");
}

}  // namespace
}  // namespace vr
