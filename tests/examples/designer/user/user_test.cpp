// Random people at the designer, each with another region and other default formats. VR_SEEDS=FIRST-LAST
// brings some of them again, or many more; then each step is told before it is done.
#include "charts/maps/map_object.h"
#include "client/Application.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "designer/format/values/format_styles.h"
#include "examples/designer/designer_user.h"
#include "examples/designer/varied_report.h"
#include "framework/options/options_store.h"
#include "platform/ole/ole.h"
#include "random_person.h"
#include "report/bands/layout_edits.h"
#include "report/formats/default_formats.h"
#include "support/hosted_report.h"
#include "support/olap_grid.h"
#include "support/region.h"
#include "support/seeds.h"
#include "support/sums_by_group.h"

using namespace vr;

namespace {

// The fields of both reports have the same names, but mean something else.
struct SameNames {
  const char *file, *net;
  VRFieldValueType least;
  const char* total;
};
constexpr SameNames kReports[] = {{"one.rpt", "{Orders.quantity} * 2", vrNumberField, "{Orders.quantity}"},
                                  {"other.rpt", "{Customers.name}", vrStringField, "{Orders.id}"}};

// These come from reports that others have made: no menu inserts them.
void addMapAndGrid(const client::Report& report, const Star& star) {
  RDReportDefinition& design = *documentOf(report.get()).GetReportDefinition();
  RDSection& footer = *design.GetSection(AreaKind::Report, 0, 0, false);
  auto map = std::make_unique<RDMapObject>(
      footer, makeRef<RDMapDefinition>(design, sumsByGroup(design, 0, "Orders.quantity"), nullptr,
                                       makeRef<RDMapStyle>()));
  InsertObject(design, std::move(map), footer, {7000, 0, 9000, 1400});
  addOlapGrid(footer, star,
              {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 2, 2}}, .heading = {"Product", "Measures"}},
              {0, 8000});
}

void saveReports(const client::Application& application, const std::string& folder, const Star& star) {
  saveVariedReport(folder);
  for (const SameNames& fields : kReports) {
    const client::Report report = application.OpenReport(folder + "/varied.rpt");
    const client::Section header = report.Sections()["RH"];
    header.AddFieldObject(report.FormulaFields().Add("Net", fields.net), 0, 0);
    header.AddFieldObject(report.ParameterFields().Add("Least", fields.least), 2000, 0);
    const client::RunningTotalFieldDefinition total = report.RunningTotalFields().Add("So far");
    total.SetSummarizedField(fields.total);
    total.setSummaryType(vrSTSum);
    report.Sections()["D"].AddFieldObject(total, 9000, 0);
    addMapAndGrid(report, star);
    report.Save(folder + "/" + fields.file);
  }
}

void takeAnyDefaultFormats(RandomHand& hand) {
  RDDefaultFieldFormats& formats = RDDefaultFieldFormats::GetInstance();
  for (const FieldType type :
       {FieldType::Number, FieldType::Currency, FieldType::Date, FieldType::Time, FieldType::DateTime}) {
    RDFieldFormat format =
        hand.oneOf(IsNumericType(type) ? NumberStyleList(type) : VDateTimeStyleTable(type)).format;
    if (IsNumericType(type) && hand.below(4) == 0) {
      format.common.edit().useSystemDefaults = false;
      (type == FieldType::Currency ? format.currency : format.number).edit().negativeType = vrNotNegative;
    }
    formats.StoreDefault(format, type);
  }
  RDFieldFormat boolean = *formats.GetFormatForValueType(FieldType::Boolean);
  boolean.boolean.edit().outputType = VRBooleanOutputType(hand.below(vrOneOrZero + 1));
  formats.StoreDefault(boolean, FieldType::Boolean);
  formats.Refresh();
}

// Changes a report, and takes all of it back. What was copied stays on the clipboard.
void useReport(const std::string& path, DialogHand& hand, int acts, bool tells) {
  DesignWindow window(path);
  steps()
      .step("use", doing([&] {
              RandomPerson person(window, hand, tells);
              std::string wrong;
              while (acts-- && wrong.empty()) wrong = person.Act();
              if (wrong.empty()) wrong = person.TakeAllBack();
              CHECK(wrong == "");
            }))
      .step("leave", leave())
      .queue();
  window.DoModal();
  DialogScript::failures();
}

void useAtRandom(uint32_t seed, const std::string& folder, bool tells) {
  static constexpr const char* kRegions[] = {"en_US", "de_DE", "ja_JP"};
  const UserRegion region(kRegions[seed % std::size(kRegions)]);
  OptionsStore::GetInstance().Clear();
  clearClipboard();
  RDDefaultFieldFormats::ReleaseInstance();
  DialogHand hand(seed);
  takeAnyDefaultFormats(hand);
  for (const int report : {0, 1, 0}) useReport(folder + "/" + kReports[report].file, hand, 25, tells);
  RDDefaultFieldFormats::ReleaseInstance();
}

}  // namespace

TEST_CASE("Whatever a person does with two reports can be taken back, and dialogs show what was confirmed") {
  const TestFolder folder("/dev/shm");
  const OwnHome home(folder.path);
  const client::Application application = client::Application::create();  // The engine keeps its options.
  const Star star;
  saveReports(application, folder.path, star);
  forEachSeed(seedsUpTo(3), [&](uint32_t seed) { useAtRandom(seed, folder.path, areSeedsAsked()); });
}
