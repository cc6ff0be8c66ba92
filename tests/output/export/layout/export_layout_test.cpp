/*
 * Builds small reports in memory, has ExportLayout turn them into the plain records that export
 * libraries read, and compares those records with the report they came from. A layout with default
 * settings describes areas, sections and objects, while one with interfaceVersion
 * kExportVersion452 describes blocks of lines instead. Find leads from the address of a record
 * back to the report's own object. Records are reached through pointers and references, so the
 * layout and the report stay in scope for as long as a test reads them.
 */
#include "output/export/layout/export_layout.h"

#include "framework/document/summary_info.h"
#include "report/definition/sort_field.h"
#include "report/fields/special_fields.h"
#include "report/objects/design.h"

using namespace vr;

namespace {

// A null pointer becomes "-", so a check can tell a text that is missing from one that is empty.
std::string textOf(const char* text) {
  return text ? text : "-";
}

// Build hands its result back through a pointer, and must stands around the call so that a failed
// build doesn't go on to dereference it. The path given here is the one that the checks on
// fileName expect.
const ExportReportInfo& describe(ExportLayout& layout, const Design& report) {
  const ExportReportInfo* info = nullptr;
  must(layout.Build(report.document(), "/reports/orders.rpt", info));
  return *info;
}

// The cast is unchecked, so T has to be the type that belongs to the object's kind.
template <class T>
const T& details(const ExportReportObjectInfo& object) {
  return static_cast<const T&>(*object.details);
}

}  // namespace

TEST_CASE("A library sees a report's areas, sections and objects") {
  Design report;
  report.fill();
  RDSubreportObject& subreport = report.addLinkedSubreport();
  subreport.SetOnDemand(true);
  report.addGroup(report.field("Customers.Country"), 0, vrDescendingOrder).keepGroupTogether = true;
  RDGroupAreaPair& group = *report.definition().GetGroupAreaPair(0);
  RDSection& header = *group.GetHeaderArea().GetSections()[0];
  // The text goes in before the group name, which makes the field items[1] of the header's objects
  // below.
  header.AddObject(RDTextObject::CreateWithText(&header, "Country", report.font()));
  RDFieldDefinition* groupName = group.GetGroupOptions().GetGroupNameField();
  header.AddObject(std::make_unique<RDFieldObject>(&header, groupName, report.font()));

  RDFieldDefinition& highest = report.summary(report.field("Orders.Amount"), 1, vrSTMaximum);
  RDSection& footer = *group.GetFooterArea().GetSections()[0];
  footer.AddObject(std::make_unique<RDFieldObject>(&footer, &highest, report.font()));

  must(report.definition().SetSelectionFormula(*report.definition().GetRecordSelectionFormula(),
                                               "{Orders.Id} > 1", FLSyntax::Vantrel));

  ExportLayout layout;
  const ExportReportInfo& info = describe(layout, report);
  CHECK(textOf(info.recordSelection->formula) == "{Orders.Id} > 1");
  // Only a record selection was set, so the group selection is a null pointer and not a record
  // with an empty formula.
  CHECK(info.groupSelection == nullptr);
  CHECK(textOf(info.fileName) == "/reports/orders.rpt");
  CHECK(info.pageWidth > info.marginLeft + info.marginRight);
  CHECK(info.blocks.count == 0);
  // The header and footer of the group come first, as items 0 and 1, and the details follow as
  // item 2, which is not the order in which they print. REQUIRE ends the test on any other count,
  // before these items are read.
  REQUIRE(info.areas.count == 3);

  const ExportAreaInfo& first = *info.areas.items[0];
  CHECK(first.kind == ExportAreaKind::GroupHeader);
  // Compares addresses, so Find has to return the report's own area and not an equal one.
  CHECK(layout.Find(&first).area == &group.GetHeaderArea());
  // Numbers in records start at 1, while GetGroupAreaPair counts from 0: pair 0 is group 1.
  CHECK(first.group->number == 1);
  CHECK(textOf(first.group->field->name) == "Customers.Country");
  CHECK(first.group->direction == vrDescendingOrder);
  CHECK(first.group->keepTogether == 1);
  const ExportFieldInfo& name = *details<ExportFieldObject>(*first.sections.items[0]->objects.items[1]).field;
  CHECK(name.kind == ExportFieldKind::GroupName);
  CHECK(name.groupNumber == 1);

  const ExportAreaInfo& last = *info.areas.items[1];
  CHECK(last.kind == ExportAreaKind::GroupFooter);
  const ExportFieldInfo& summary =
      *details<ExportFieldObject>(*last.sections.items[0]->objects.items[0]).field;
  CHECK(summary.summary == ExportSummary::Maximum);
  CHECK(textOf(summary.summarized->name) == "Orders.Amount");

  const ExportAreaInfo& second = *info.areas.items[2];
  CHECK(second.kind == ExportAreaKind::Details);
  REQUIRE(second.sections.count == 1);
  const ExportSectionInfo& section = *second.sections.items[0];
  CHECK(layout.Find(&section).section == &report.details());
  CHECK(section.height == 2000);
  // The checks below pick objects by position: 0 is the field, 2 the line and 6 the subreport, as
  // the list of kinds confirms.
  REQUIRE(section.objects.count == 7);
  std::vector<ExportObjectKind> kinds;
  for (auto* object : section.objects) kinds.push_back(object->kind);
  using enum ExportObjectKind;
  CHECK(kinds == std::vector{Field, Text, Line, Box, BlobField, Ole, Subreport});

  const ExportReportObjectInfo& net = *section.objects.items[0];
  CHECK(textOf(net.name) == "NetAmount");
  CHECK(net.left == 100);
  CHECK(net.width == 1500);
  // An attribute carries its fixed value and its formula side by side, so a condition doesn't
  // replace the value.
  CHECK(net.format->shown.value == 1);
  CHECK(textOf(net.format->shown.formula) == "{Orders.Shipped}");
  CHECK(textOf(net.format->hyperlink.value) == "https://example.org/é");
  // No tool tip was set, and that arrives as a null pointer, not as an empty text.
  CHECK(textOf(net.format->toolTip.value) == "-");
  const auto& shown = details<ExportFieldObject>(net);
  CHECK(shown.field->kind == ExportFieldKind::Formula);
  CHECK(textOf(shown.field->name) == "@Net");
  CHECK(textOf(shown.field->heading) == "Net");
  CHECK(textOf(shown.field->formula) == "{Orders.Amount} * 2");
  CHECK(shown.field->syntax == vrVantrelSyntaxFormula);
  CHECK(shown.font->colour == 0x0000FF);
  // Only the part of the format that suits the field's type is there. This formula yields a
  // number, so the date part stays null.
  CHECK(shown.format->number != nullptr);
  CHECK(shown.format->date == nullptr);
  CHECK(layout.Find(&shown).GetField() == &report.field("@Net"));

  // This line runs from one section into a later one, so its two ends must name different
  // sections, in rising order.
  CHECK(details<ExportLineObject>(*section.objects.items[2]).start->section <
        details<ExportLineObject>(*section.objects.items[2]).end->section);

  const auto& inner = details<ExportSubreportObject>(*section.objects.items[6]);
  CHECK(inner.onDemand == 1);
  // The path given to Build belongs to the outer report alone. The report inside has null for its
  // file name and its printer.
  CHECK(textOf(inner.report->fileName) == "-");
  CHECK(textOf(inner.report->printerName) == "-");

  // An address that is no record of this layout gives an empty result instead of a failure.
  CHECK(layout.Find(&report).object == nullptr);
}

TEST_CASE("A subreport that is exported by itself has its own name, and no printer") {
  Design report;
  report.document().GetSummaryInfo()->SetTitle("Sales");
  RDReportDefinition& subreport = addSubreport(report.document());
  // Both go through the same steps as documents of their own, so the subreport is the outermost
  // report of its layout here and does get the path as its file name.
  for (RDReportDefinition* one : {&report.definition(), &subreport}) {
    RDReportDocument& document = *one->GetDocument();
    ExportLayout layout({.interfaceVersion = kExportVersion452});
    const ExportReportInfo* info = nullptr;
    must(layout.Build(document, "/reports/orders.rpt", info));
    CHECK(textOf(info->fileName) == "/reports/orders.rpt");
    // The main report takes its title from the summary info, and the subreport takes its report
    // name.
    CHECK(textOf(info->title) == (document.IsSubreport() ? document.GetReportName() : "Sales"));
    CHECK(info->blocks.count == (document.IsSubreport() ? 2 : 0));  // an empty page header and footer
  }
}

TEST_CASE("A library learns how labels stand side by side") {
  Design report;
  // The values go in by position: name, text, width, height, horizontal gap, vertical gap and
  // direction. A field put in between them would shift the rest, which the checks below would
  // show.
  report.definition().settings.layout = {"5160", "Address", 3780, 1440, 180, 0, 0, false};
  ExportLayout layout;
  const ExportColumnsInfo& columns = *describe(layout, report).columns;
  CHECK(textOf(columns.labelName) == "5160");
  CHECK(textOf(columns.labelText) == "Address");
  CHECK(columns.width == 3780);
  CHECK(columns.height == 1440);
  CHECK(columns.horizontalGap == 180);
  CHECK(columns.verticalGap == 0);
  CHECK(columns.direction == 0);
}

TEST_CASE("A text is told with its paragraphs, its runs and its fields") {
  Design report;
  auto text = RDTextObject::CreateWithText(&report.details(), "b", report.font());
  // The new text already has one paragraph with the run "b", so the field becomes the second
  // element of that paragraph.
  text->GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(report.field("Orders.Amount"), report.font()));
  text->RebuildFieldIndex();
  // The alignment is set on the whole text and is expected back on its paragraph, as records have
  // it there.
  text->SetHorAlignment(vrRightAlign);

  ExportLayout layout;
  // A text can be described alone, without a call of Build before it.
  const ExportTextInfo& info = *layout.DescribeText(*text);
  REQUIRE(info.paragraphs.count == 1);
  const ExportParagraph& last = *info.paragraphs.items[0];
  CHECK(last.alignment == vrRightAlign);
  REQUIRE(last.elements.count == 2);
  CHECK(textOf(last.elements.items[0]->text) == "b");
  const ExportFieldObject* field = last.elements.items[1]->field;
  CHECK(textOf(field->field->name) == "Orders.Amount");
  // The record of an embedded field leads to the element inside the text, and GetField goes on
  // from there to the field itself.
  CHECK(layout.Find(field).element == text->GetFieldElement(0));
  CHECK(layout.Find(field).GetField() == &report.field("Orders.Amount"));
}

TEST_CASE("An XML library gets names, and attributes with a text or an object's value") {
  Design report;
  RDFieldObject& amount = report.addField(report.field("Orders.Amount"));
  RDXmlTag& tag = report.details().GetXmlTag();
  tag.name = "Order";
  tag.AddAttribute({.name = "unit", .text = "EUR"});
  // This attribute names its source instead of holding a text, so its record has a null value and
  // a source that Find resolves to the field object.
  tag.AddAttribute({.name = "amount", .sourceName = "Orders.Amount", .literal = false});
  must(report.document().PrepareObjectNames());

  ExportLayout layout({.isXml = true});
  const ExportSectionInfo& section = *describe(layout, report).areas.items[0]->sections.items[0];
  CHECK(textOf(section.xmlName->tag) == "Order");
  REQUIRE(section.xmlName->count == 2);
  CHECK(textOf(section.xmlName->attributes[0].value) == "EUR");
  CHECK(section.xmlName->attributes[1].value == nullptr);
  CHECK(layout.Find(section.xmlName->attributes[1].source).object == &amount);
}

TEST_CASE("An older library gets lines, from left to right if it wants") {
  Design report;
  RDFieldObject& right = report.addField(report.field("Orders.Amount"));
  // Added first but placed on the right, and 10 lower than the other. The two overlap in height,
  // from 10 to 220, and so share a line.
  right.SetRect({3000, 10, 4000, 230});
  RDFieldObject& left = report.addField(report.field("Orders.Id"));
  left.SetRect({0, 0, 1000, 220});
  auto& below = report.add(RDTextObject::CreateWithText(&report.details(), "below", report.font()));
  below.SetRect({0, 300, 1000, 520});
  auto& photo =
      report.add(std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo")));
  // The height is three times 220, the height of the objects that hold text, so three lines fit.
  report.details().SetHeight(660);

  for (const bool leftToRight : {false, true}) {
    ExportLayout layout({.interfaceVersion = kExportVersion452, .leftToRight = leftToRight});
    const ExportReportInfo& info = describe(layout, report);
    // An older library gets blocks and no areas, the reverse of what a default layout gives.
    CHECK(info.areas.count == 0);
    REQUIRE(info.blocks.count == 1);
    const ExportSectionBlock& block = *info.blocks.items[0];
    CHECK(block.kind == ExportAreaKind::Details);
    REQUIRE(block.lines.count == 4);  // one more than fit, for the picture
    const ExportLine& line = *block.lines.items[0];
    REQUIRE(line.objects.count == 2);
    // Without leftToRight the objects keep the order in which they were added, although the first
    // has the larger left edge and the larger top.
    CHECK(layout.Find(line.objects.items[0]).object == (leftToRight ? &left : &right));
    CHECK(line.objects.items[0]->valueFormat->size == sizeof(ExportPageNumberFormat));
    const ExportObjectInfo& text = *block.lines.items[1]->objects.items[0];
    CHECK(layout.Find(&text).object == &below);
    // A text object has a field record in a line too, with its text as the name.
    CHECK(textOf(text.field->name) == "below");
    REQUIRE(block.pictures.count == 1);
    CHECK(layout.Find(block.pictures.items[0]).object == &photo);
  }
}

TEST_CASE("An older library gets lines of all that a view may show") {
  constexpr const char* kNoFormula = "";
  // Each row gives the level of the view, how the report differs, and the abbreviations of the
  // areas that should have lines, each followed by a space. GH1 is the outer group's header, GH2
  // the inner one's and D the details.
  const struct {
    const char* what;
    uint16_t viewLevel;
    bool hasOuterHeader, suppressed;
    const char* formula;
    std::string areasWithLines;
  } kCases[] = {
      {"a report", 0, true, false, kNoFormula, "GH1 GH2 D "},
      {"an inner group", 2, true, false, kNoFormula, "GH2 D "},
      {"an inner group in one without a header", 2, false, false, kNoFormula, "GH2 D "},
      {"suppressed details", 0, false, true, kNoFormula, "GH2 "},
      {"details whose condition decides", 0, false, true, "{Orders.Id} > 1", "GH2 D "},
  };
  for (auto& one : kCases)
    for (const bool wholeArea : {false, true}) {
      CAPTURE(one.what);
      CAPTURE(wholeArea);
      Design report;
      report.addField(report.field("Orders.Id"));
      for (const char* name : {"Customers.Country", "Customers.Id"}) report.addGroup(report.field(name));
      for (uint16_t group : {0, 1}) {
        RDSection& header = *report.definition().GetGroupAreaPair(group)->GetHeaderArea().GetSections()[0];
        header.SetHeight(500);
        // The inner header has a text in each case. Without one the outer header is still 500 high
        // but has nothing to show, and so isn't expected among the areas with lines.
        if (group || one.hasOuterHeader)
          header.AddObject(RDTextObject::CreateWithText(&header, "group", report.font()))
              .SetRect({0, 0, 1000, 220});
      }
      // Suppressing the whole area or just its one section must lead to the same lines.
      RDSectionOptions& options =
          wholeArea ? report.details().GetArea()->GetOptions() : report.details().GetDesignOptions();
      options.edit().suppress = one.suppressed;
      // The fixed value stays suppressed even with a formula. The details are still expected then,
      // as the formula may let some records show.
      if (*one.formula)
        options.SetFormula(
            SectionOption::Suppress,
            &report.addFormula("Section_Visibility", one.formula, {FLFormulaKind::Format, kFlagAttribute}));
      ExportLayout layout({.interfaceVersion = kExportVersion452, .drillDownLevel = one.viewLevel});
      std::string areas;
      // A block may exist without any lines, so only those with lines count.
      for (const ExportSectionBlock* block : describe(layout, report).blocks)
        if (block->lines.count) areas += layout.Find(block).area->GetSections()[0]->GetAbbreviation() + " ";
      CHECK(areas == one.areasWithLines);
    }
}

TEST_CASE("An older library learns which objects no record shows") {
  for (const bool hasFormula : {false, true}) {
    Design report;
    RDFieldObject& object = report.addField(report.field("Orders.Id"));
    Design::editFormat(object, [&](RDReportObjectFormat& format) {
      format.edit().shown = false;
      if (hasFormula)
        format.SetFormula(ObjectAttribute::Suppress,
                          &report.addFormula("Object_Visibility", "{Orders.Id} > 1",
                                             {FLFormulaKind::Format, kFlagAttribute}));
    });
    ExportLayout layout({.interfaceVersion = kExportVersion452});
    const ExportSectionBlock& details = *describe(layout, report).blocks.items[0];
    // An object counts as hidden only when its fixed value says so and no formula can decide
    // otherwise for a record.
    CHECK(details.lines.items[0]->objects.items[0]->hidden == !hasFormula);
  }
}

TEST_CASE("A view of a group shows that group and what is inside it") {
  Design report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Id"));
  const RDReportDefinition& subreport = addSubreport(report.document());
  const auto& definition = report.definition();
  // Level 0 is the whole report and level 1 the outer group. The details show the difference
  // between levels: at level 1 they get 1 and 0, as another group lies between, and at level 2
  // they get 1 and 1.
  const struct {
    const char* what;
    uint16_t level;
    RDArea& area;
    int32_t shown, shownForDrillDown;
  } kCases[] = {
      {"the whole report", 0, definition.GetReportAreaPair()->GetHeaderArea(), 1, 0},
      {"the report's header", 1, definition.GetReportAreaPair()->GetHeaderArea(), 0, 0},
      {"the outer group", 1, definition.GetGroupAreaPair(0)->GetHeaderArea(), 1, 1},
      {"a group inside", 1, definition.GetGroupAreaPair(1)->GetHeaderArea(), 1, 1},
      {"the group around", 2, definition.GetGroupAreaPair(0)->GetHeaderArea(), 0, 0},
      {"hidden details", 1, definition.GetDetailArea()->GetHeaderArea(), 1, 0},
      {"a subreport", 1, subreport.GetReportAreaPair()->GetHeaderArea(), 1, 0},
      {"the details of the innermost group", 2, definition.GetDetailArea()->GetHeaderArea(), 1, 1},
  };
  for (auto& one : kCases) {
    CAPTURE(one.what);
    ExportLayout layout({.drillDownLevel = one.level});
    // The result isn't needed, but the layout has to know its report before AdjustToView can place
    // an area in the view.
    describe(layout, report);
    // All starts at zero except shown, so a 0 there and a 1 in shownForDrillDown can only come
    // from AdjustToView.
    ExportSectionFormat format{};
    format.shown.value = 1;
    layout.AdjustToView(format, one.area, true);
    CHECK(format.shown.value == one.shown);
    CHECK(format.shownForDrillDown.value == one.shownForDrillDown);
  }
}
