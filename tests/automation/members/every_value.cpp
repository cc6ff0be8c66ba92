// Whatever a program puts into a property is there when it asks, and when the report is opened again.
#include "client/Application.h"
#include "client/Report.h"
#include "designed_report.h"
#include "exceptions.h"
#include "support/model_walk.h"

using namespace vr;

namespace {

// Spread over 150 rounds, 500 values put three or four into the same chart each time. One may then
// be refused because of another, which RefusingReport sorts out.
constexpr size_t kRounds = 150;  // A chart has some 500 values to take.

using Values = std::map<std::string, std::string>;

// Properties that are new in the first set are ignored. One that is missing fails as "gone", even
// if it is of the session, whose values may otherwise differ.
void checkSame(const Values& now, const Values& before) {
  for (const auto& [property, value] : before) {
    const auto same = now.find(property);
    if (same != now.end() && (same->second == value || isOfSession(property))) continue;
    CAPTURE(property);
    CHECK((same == now.end() ? "gone" : same->second) == value);
  }
}

// A report that only gets what another one like it has refused.
class RefusingReport {
 public:
  // The application is kept by reference, so it must outlive this object.
  RefusingReport(const client::Application& application, std::string design)
      : application_(application), design_(std::move(design)) {
    open();
  }

  // The index was taken in another walk. It fits here because both walks go through reports opened
  // from the same design.
  void take(const PutValue& refused) {
    const ReachedObject& object = walk_.objects()[refused.object];
    const Values before = walk_.valuesOf(object);
    if (walk_.PutAgain(refused) == S_OK)
      open();  // Only the other changes of its round stood against it.
    else
      CHECK(walk_.valuesOf(object) == before);
  }
  void checkWhole() const { checkSame(walk_.values(), untouched_); }

 private:
  // The values are read at once, before any put, as checkWhole compares with them after each
  // round.
  void open() {
    report_ = application_.OpenReport(design_);
    walk_ = everythingOf(report_);
    untouched_ = walk_.values();
  }

  const client::Application& application_;
  const std::string design_;
  client::Report report_;
  ModelWalk walk_;
  Values untouched_;
};

}  // namespace

TEST_CASE("Each property of each object keeps the values that it takes, also in the report's file") {
  // Linux keeps this folder in memory, which suits files that are saved and opened in every round.
  const TestFolder folder("/dev/shm");
  const std::string design = folder / "design.rpt", saved = folder / "saved.rpt";
  {
    TestReport report;
    designEverything(report, folder);
    must(report.document().SaveToFile(design, true, FileFormat::Current));
  }
  const client::Application application = client::Application::create();
  RefusingReport refusing(application, design);
  for (const std::string& type : everythingOf(application.OpenReport(design)).missedTypes())
    if (type != "IReportObject")  // which all report objects are, too
      FAIL_CHECK("There is no ", type, " whose properties are tried.");
  std::set<std::string> tried, kept;
  for (size_t round = 0; round < kRounds; ++round) {
    const client::Report report = application.OpenReport(design);
    const ModelWalk walk = everythingOf(report);
    const std::vector<PutValue> puts = walk.PutRound(round, kRounds);
    for (const PutValue& put : puts) {
      CAPTURE(put.property);
      CAPTURE(put.value);
      const std::string member = walk.objects()[put.object].nameOf(*put.member);
      tried.insert(member);
      // A value that was there before proves nothing, so it must also differ from the old one.
      if (put.status == S_OK && put.after == put.value && put.after != put.before) kept.insert(member);
      CHECK_FALSE((put.status == S_OK && put.value == "NaN"));
      if (put.status != S_OK) {
        CHECK(put.after == put.before);
        refusing.take(put);
      } else if (!takesOtherwise(put.property)) {
        CHECK(put.after == put.value);
      }
    }
    // Each round overwrites the same file. The comparison leaves out the extra objects of
    // everythingOf, which are not saved with the report.
    report.SaveAs(saved, vr80FileFormat);
    checkSame(ModelWalk(application.OpenReport(saved).get(), "Report").values(),
              ModelWalk(report.get(), "Report").values());
    refusing.checkWhole();
  }
  for (const std::string& member : tried) {
    CAPTURE(member);
    // Exactly one must hold: the member has kept some value, or keepsNone names it. An entry there
    // that has become needless fails too.
    CHECK(kept.contains(member) != keepsNone(member));
  }
}
