/*
 * Extends the sales report within its constructor, which first puts a second table into the sales
 * database and then lays out the sections. Order matters there: the group has to exist before its
 * area pair is asked for, and the suppressed section goes in before the subreport's, which so
 * becomes the third details section. Field objects pass through one helper that places them and
 * raises the section to hold them. The subreport reads the added table from the same database and
 * gets the sale number of the current record through a linked parameter.
 */
#include "whole_report.h"

#include "framework/draw/font_manager.h"
#include "platform/draw/bitmap.h"
#include "report/fields/running_total.h"
#include "report/objects/field_object.h"
#include "report/objects/ole_object.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "support/orders_report.h"

namespace vr {
namespace {

constexpr int32_t kLine = 240, kGap = 60;  // twips
constexpr char kLines[] = R"(
  CREATE TABLE Lines (Sale INTEGER, Product VARCHAR(20), Quantity INTEGER);
  INSERT INTO Lines VALUES (1, 'Chain', 2), (1, 'Lock', 1), (3, 'Wheel', 4))";

}  // namespace

WholeReport::WholeReport() {
  sales.execute(kLines);
  // The six columns add up to 8800 twips, which is where the running total then starts; the
  // counter follows at 10100. The loop takes one width for each object that the base report shows,
  // so a seventh object there needs a seventh width.
  const int32_t widths[] = {600, 2100, 1500, 1100, 2700, 800};
  int32_t left = 0;
  for (int32_t i = 0; i < details().GetObjects().GetSize(); ++i) {
    RDReportObject& object = *details().GetObjects()[i];
    object.SetPosition({left, 0});
    object.SetSize({widths[i] - kGap, kLine});
    left += widths[i];
  }
  addGroup(field("Sales.Region"));
  RDRunningTotalFieldDefinition* soFar = nullptr;
  // Both conditions are left as they are made, so the total takes in each record and goes on from
  // one region to the next: 12.50, then 12.43 after -0.07.
  must(fields().GetRunningTotalField({&field("Sales.Amount")}, "So far", makeRef<RDRunningTotalCondition>(),
                                     makeRef<RDRunningTotalCondition>(), soFar));
  place(details(), *soFar, left, 1300);
  place(details(), addFormula("Counted", "WhilePrintingRecords; NumberVar n := n + 1"), left + 1300, 600);

  RDSection& hidden = definition().InsertSection(details().CreateSection(1));
  // A suppressed section still runs its formulas: four records bring h to 40, which the report
  // footer shows.
  place(hidden, addFormula("Hidden", "WhilePrintingRecords; NumberVar h := h + 10"), 0, 600);
  hidden.GetDesignOptions().edit().suppress = true;
  addLines();

  RDAreaPair &region = *definition().GetAreaPairForLevel(1), &whole = *definition().GetAreaPairForLevel(0);
  place(*region.GetHeaderArea().GetSections()[0], field("Sales.Region"), 0, 2000);
  const auto addTotal = [&](RDAreaPair& pair, uint16_t level) {
    place(*pair.GetFooterArea().GetSections()[0], summary(field("Sales.Amount"), level), 2800, 1440);
  };
  addTotal(region, 1);
  addTotal(whole, 0);
  place(*whole.GetFooterArea().GetSections()[0],
        addFormula("Of hidden", "WhilePrintingRecords; NumberVar h; h"), 4300, 1000);
  addPicture();
}

RDFieldObject& WholeReport::place(RDSection& section, RDFieldDefinition& shown, int32_t left, int32_t width) {
  const FontRef font = definition().GetFontManager()->GetFont({.face = "Arial", .size = 180});
  auto& object =
      static_cast<RDFieldObject&>(section.AddObject(std::make_unique<RDFieldObject>(&section, &shown, font)));
  object.SetPosition({left, 0});
  object.SetSize({width - kGap, kLine});
  // A field can raise a section but not lower it, so a taller section keeps its height.
  section.SetHeight(std::max(section.GetHeight(), kLine));
  return object;
}

void WholeReport::addPicture() {
  RDSection& header = *definition().GetAreaPairForLevel(0)->GetHeaderArea().GetSections()[0];
  Bitmap logo(60, 30);
  // Red rises by 4 for each column to 236 and green by 8 for each row to 232, so neither sum
  // spills into the next colour's byte.
  for (int y = 0; y < 30; ++y)
    for (int x = 0; x < 60; ++x) logo.row(y)[x] = 0xFF000080 + uint32_t(x * 4 << 16) + uint32_t(y * 8 << 8);
  OwnedOleItem item(new RDOleItem(document()));
  if (!item->CreateStaticFromDib(logo)) throw std::runtime_error("no picture");
  RDReportObject& object = header.AddObject(std::make_unique<RDOleObject>(&header, std::move(item)));
  object.SetPosition({0, 0});
  object.SetSize({1200, 600});
  header.SetHeight(700);
}

void WholeReport::addLines() {
  RDReportDocument* inner = document().CreateSubreport();
  inner->SetReportName("Lines");
  inner->SetReportDefinition(std::make_unique<RDReportDefinition>(inner));
  RDReportDefinition& lines = *inner->GetReportDefinition();
  must(lines.Initialize(nullptr, nullptr, false));
  addOrdersTables(lines.GetDatabaseDefinition(), {sales.server()}, {"Lines"});
  const auto fieldOf = [&](std::string_view name) -> RDFieldDefinition& {
    RDFieldDefinition* found = nullptr;
    must(lines.GetFieldManager().FindFieldByName(name, found));
    return *found;
  };
  RDSection& inside = *lines.GetSection(AreaKind::Detail);
  place(inside, fieldOf("Lines.Product"), 0, 1500);
  place(inside, fieldOf("Lines.Quantity"), 1500, 700);
  RDPromptingVarFieldDefinition* sale = nullptr;
  must(lines.GetFieldManager().AddParameterField("Sale", FieldType::Number, {}, sale));
  // The parameter picks the lines of one sale: two for sale 1, one for sale 3, none for sales 2
  // and 4.
  must(lines.SetSelectionFormula(*lines.GetRecordSelectionFormula(), "{Lines.Sale} = {?Sale}",
                                 FLSyntax::Vantrel));
  auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
  links->AddLink(sale, &field("Sales.Id"), &fieldOf("Lines.Sale"));

  RDSection& section = definition().InsertSection(details().CreateSection(2));
  const FontRef font = definition().GetFontManager()->GetFont({.face = "Arial", .size = 180});
  auto made = std::make_unique<RDSubreportObject>(&section, font, Color{}, inner->GetSubdocumentNumber());
  made->SetPromptingVarLinks(std::move(links));
  RDReportObject& object = section.AddObject(std::move(made));
  object.SetPosition({1000, 0});
  object.SetSize({3000, kLine});
  section.SetHeight(kLine);
}

}  // namespace vr
