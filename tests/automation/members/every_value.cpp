// Whatever a program puts into a property is there when it asks, and when the report is opened again.
#include "client/Application.h"
#include "client/Report.h"
#include "designed_report.h"
#include "exceptions.h"
#include "walk.h"

using namespace vr;

TEST_CASE("Each property of each object keeps the values that it takes, also in the report's file") {
  const TestFolder folder("/dev/shm");
  const std::string design = folder / "design.rpt", saved = folder / "saved.rpt";
  {
    TestReport report;
    designEverything(report, folder);
    must(report.document().SaveToFile(design, true, FileFormat::Current));
  }
  const client::Application application = client::Application::create();
  for (size_t round = 0;; ++round) {
    const client::Report report = application.OpenReport(design);
    const std::vector<PutValue> puts = ModelWalk(report.get(), "Report").PutRound(round);
    if (puts.empty()) break;
    for (const PutValue& put : puts) {
      CAPTURE(put.property);
      CAPTURE(put.value);
      if (put.status != S_OK)
        CHECK(put.after == put.before);
      else if (!takesOtherwise(put.property))
        CHECK(put.after == put.value);
    }
    report.SaveAs(saved, vr80FileFormat);
    const auto kept = ModelWalk(application.OpenReport(saved).get(), "Report").values();
    for (const auto& [property, value] : ModelWalk(report.get(), "Report").values()) {
      CAPTURE(property);
      REQUIRE(kept.contains(property));
      if (!isOfSession(property)) CHECK(kept.at(property) == value);
    }
  }
}
