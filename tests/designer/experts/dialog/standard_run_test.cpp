// From the gallery to the printed report, as a user goes who has nothing but a data source.
#include "designer/experts/build/build_report.h"
#include "designer/experts/dialog/shop.h"
#include "designer/experts/gallery/report_gallery.h"
#include "framework/document/summary_info.h"
#include "framework/files/tlv_file.h"
#include "support/dialog_look.h"
#include "support/orders_report.h"

namespace vr {
namespace {

constexpr uint16_t kGallery = 16819;
using namespace report_expert;

}  // namespace

TEST_CASE("A user goes from the gallery to a finished report") {
  Shop shop;
  DialogScript(kGallery).select(1021, "Standard").press(IDOK).queue();
  VReportGalleryDialog gallery(nullptr);
  REQUIRE(gallery.DoModal() == IDOK);

  DialogScript::answer("remove all the links", IDYES);
  DialogScript(kExpert)
      .step("choose tables", Shop::addsTables({"orders", "customers"}))
      .step("data", onPage(DialogScript(kDataPage).press(kOther)))
      .step("links", onPage(DialogScript(kLinksPage).press(kClearLinks).check(kByKey).press(kLink)))
      .step("look", looksRight("expert-run-links"))
      .press(kNext)
      .step("fields", onPage(DialogScript(kFieldsPage)
                                 .click(kFieldTree, "id")
                                 .press(kAddField)
                                 .click(kFieldTree, "quantity")
                                 .press(kAddField)))
      .press(kNext)
      .step("groups", onPage(DialogScript(kGroupPage)
                                 .expand(kGroupTree, "customers")
                                 .click(kGroupTree, "country")
                                 .press(kAddGroup)))
      .press(kNext)
      .step("totals", onPage(DialogScript(kTotalPage)
                                 .select(kTotals, 1)  // All numbers are proposed.
                                 .check(kGrandTotals)))
      .press(IDOK)
      .queue();
  ReportExpertInfo settings;
  REQUIRE(RunReportExpert(nullptr, gallery.GetResult(), settings));
  CHECK(DialogScript::failures() == "");
  must(BuildExpertReport(*settings.document, settings));

  std::string printed;
  for (const std::string& line : shop.print(*settings.document)) printed += line + '\n';
  for (const auto& row : shop.database.query(
           "SELECT c.country, sum(o.quantity) FROM orders o JOIN customers c ON c.id = o.customer GROUP BY 1 "
           "UNION ALL SELECT '', sum(quantity) FROM orders")) {
    CAPTURE(printed);
    CHECK(printed.find(row[0]) != std::string::npos);
    CHECK(printed.find(row[1]) != std::string::npos);
  }
}

TEST_CASE("A user who cancels after visiting and changing every step leaves the report as it was") {
  Shop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  RDReportDefinition& report = *document->GetReportDefinition();
  const auto field = [&](std::string_view name) -> RDFieldDefinition& {
    RDFieldDefinition* found = nullptr;
    must(report.GetFieldManager().FindFieldByName(name, found));
    return *found;
  };
  {
    ReportExpertInfo settings(document.get());
    settings.expertKind = ExpertKind::Standard;
    settings.AddField(field("Orders.Id"));
    settings.AddField(field("Customers.Name"));
    auto& group =
        settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&field("Customers.Country"))));
    group.summaries.Add(
        std::make_unique<GroupWizardSortItem>(SummaryOperands{&field("Orders.Quantity"), vrSTSum}));
    must(BuildExpertReport(*document, settings));
  }
  const auto everything = [&] {
    auto file = std::make_unique<QMMemFile>();
    QMMemFile& bytes = *file;
    QMTLVDiskFile tables(std::move(file));
    must(report.GetDatabaseDefinition().SaveToStream(tables));
    return recordsOf(report) + bytes.GetBytes() + document->GetSummaryInfo()->GetTitle();
  };
  const std::string before = everything();

  DialogScript::answer("remove all the links", IDYES);
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(kExpert)
      .press(kNext)
      .step("links", onPage(DialogScript(kLinksPage).press(kClearLinks)))
      .press(kNext)
      .step("fields", onPage(DialogScript(kFieldsPage)
                                 .setText(kHeading, "Number of the order")
                                 .click(kFieldTree, "day")
                                 .press(kAddField)))
      .press(kNext)
      .step("groups", onPage(DialogScript(kGroupPage).click(kGroupTree, "product").press(kAddGroup)))
      .press(kNext)
      .press(kNext)
      .press(kNext)
      .press(kNext)
      .press(kNext)
      .step("style", onPage(DialogScript(kStylePage).setText(kTitle, "Another title")))
      .press(kBack)
      .press(IDCANCEL)
      .queue();
  CHECK(ReenterReportExpert(nullptr, *document) == 0);
  CHECK(DialogScript::failures() == "");
  CHECK(everything() == before);
}

}  // namespace vr
