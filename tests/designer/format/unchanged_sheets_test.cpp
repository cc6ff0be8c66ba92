// What the user leaves alone stays as it is, in every sheet that formats an object, and so does all that was
// changed before Cancel.
#include "designer/format/field_sheets.h"
#include "designer/format/objects/drawing_sheet.h"
#include "designer/format/objects/picture_sheet.h"
#include "designer/format/objects/subreport_sheet.h"
#include "designer/format/text/selected_text_sheet.h"
#include "designer/format/text/text_sheet.h"
#include "report/objects/blob_object.h"
#include "report/objects/drawing_object.h"
#include "report/objects/subreport_object.h"
#include "support/change_controls.h"
#include "support/cross_tab.h"
#include "support/field_uses.h"
#include "support/format_pages.h"
#include "support/measured_in.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr::unchanged_sheets {
namespace {

// ---- Formats that the pages cannot show

constexpr int32_t kNoRow = 7;

// Gives an object settings that its pages have no row for, or would round, next to common ones and
// a formula. Each format is copied, changed and set as a whole, so the object never holds half of
// it.
void makeOdd(FormatReport& report, RDReportObject& object) {
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().horAlignment = kNoRow;
  format.edit().rotation = 12;
  format.edit().canGrow = true;
  format.edit().toolTipText = "tip";
  format.edit().hyperlink = "report.rpt";
  format.SetFormula(ObjectAttribute::Suppress, report.conditional(kFlagAttribute, "False"));
  must(object.SetObjectFormat(format));

  RDAdornmentType border = *object.GetAdornment();
  // The cast puts in a number that is outside the choices of the list. A page that reads its list
  // back on OK, changed or not, would lose it.
  border.edit().leftLineStyle = VRLineStyle(kNoRow);
  border.edit().topLineStyle = vrLSDoubleLine;
  border.edit().borderColour = Color(0x123456);
  border.edit().lineWidth = 250;
  border.SetFormula(BorderAttribute::BackColour, report.conditional(kNumberAttribute, "255"));
  must(object.SetAdornment(border));
}

// Fills in the formats for the types of value at once, so one function serves the fields of each
// type in the table.
RDFieldFormat oddFieldFormat(FormatReport& report, bool hasFormulas) {
  RDFieldFormat format;
  for (RDNumericFieldFormat* amount : {&format.number, &format.currency}) {
    RDNumericFieldFormatInstance& odd = amount->edit();
    odd.accountingFormat = true;
    odd.negativeType = VRNegativeType(kNoRow);
    odd.currencyPositionType = VRCurrencyPositionType(kNoRow);
    odd.currencySymbolType = vrCSTFixedSymbol;
    odd.currencySymbol = "Euro";
    odd.zeroValueString = "nil";
  }
  format.boolean.edit().outputType = VRBooleanOutputType(kNoRow);
  format.date.edit().calendarType = vrJapaneseCalendar;
  format.date.edit().dayOfWeekEnclosure = DayOfWeekEnclosure::WideBrackets;
  format.time.edit().amPmType = VRAmPmType(kNoRow);
  format.dateTime.edit().order = DateTimeOrder(kNoRow);
  // The whole string format is assigned, so members that are not named here go back to their
  // defaults.
  format.string.edit() = {.firstLineIndent = 33,
                          .leftIndent = 251,
                          .lineSpacing = 75367,
                          .characterSpacing = 31,
                          .maxNumberOfLines = 4,
                          .textFormat = VRTextFormat(kNoRow)};
  // Without formulas the odd values stand alone. With them, the pages also have to bring formulas
  // through unchanged.
  if (!hasFormulas) return format;
  for (RDNumericFieldFormat* amount : {&format.number, &format.currency})
    amount->SetFormula(NumericAttribute::DecimalPlaces, report.conditional(kNumberAttribute, "1"));
  // The inner quotes belong to the formula, whose text is a string literal.
  format.date.SetFormula(DateAttribute::FirstSeparator, report.conditional(kTextAttribute, "\".\""));
  format.time.SetFormula(TimeAttribute::AmString, report.conditional(kTextAttribute, "\"a\""));
  return format;
}

// ---- The sheets

using Edit = std::function<void()>;  // Opens the sheet. After OK there must be nothing to apply.

// The sheet's type cannot be deduced and has to be named by the caller. The returned function
// refers to the object, so it may only be run while the report lives. Each run opens a new sheet,
// which reads the object afresh.
template <class Sheet, class Object>
Edit editorOf(Object& object) {
  return [&object] {
    Sheet sheet(nullptr, object);
    // After Cancel nothing is asked of the sheet here. The caller compares the saved reports
    // instead.
    if (sheet.DoModal() == IDOK) CHECK(!sheet.AddChangeCommands());
  };
}

template <class Object>
Edit drawingEditorOf(Object& object) {
  return [&object] {
    VFormatBoxSheet sheet(nullptr, object);
    // This sheet applies its changes itself, and 0 stands for none.
    if (sheet.DoModal() == IDOK) CHECK(sheet.Apply() == 0);
  };
}

// The flag is a template argument because the table holds plain function pointers, which cannot
// carry a captured value.
template <bool hasFormulas>
Edit editField(FormatReport& report, std::string_view name) {
  RDFieldObject& object = report.addField(name);
  makeOdd(report, object);
  // Set after makeOdd(), which gives the field the settings it shares with other objects.
  must(object.SetFieldFormat(oddFieldFormat(report, hasFormulas)));
  return editorOf<VFieldObjectPropertySheet>(object);
}

// A text whose runs have different fonts, and one shows a field.
RDTextObject& addMixedText(FormatReport& report) {
  RDTextObject& text = report.addText("Total ");
  text.SetRect({0, 0, 5760, 240});
  RDParagraph& paragraph = *text.GetParagraphs()[0];
  // 250 is 12.5 points, so the size has a fraction, and the font differs from that of "Total ".
  LogicalFont* bold =
      report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 250, .weight = 700});
  paragraph.AddElement(makeRef<RDFieldElement>(report.field("Orders.Amount"), bold, Color(0x123456)));
  paragraph.EditFormat() = {
      .leftIndent = 251, .rightIndent = 35, .firstLineIndent = 33, .lineSpacing = 75367};
  // 1801 is one unit more than 1.25 inches, so it would come back as 1800 if it were read from its
  // rounded text.
  paragraph.EditFormat().AddTabStop({1801, TabAlignment::Right});
  // The field was added to the paragraph directly. Without the index, editFieldInText() could not
  // find it by number.
  text.RebuildFieldIndex();
  return text;
}

Edit editText(FormatReport& report, std::string_view) {
  RDTextObject& text = addMixedText(report);
  makeOdd(report, text);
  return editorOf<VTextPropertySheet>(text);
}
Edit editSelectedText(FormatReport& report, std::string_view) {
  RDTextObject& text = addMixedText(report);
  must(text.EnsureEngineDocument());
  // The text is "Total ", six characters, so the selection takes in "al ", then reaches into the
  // field behind it. Its font is mixed.
  editorOf(text).SetSelection({3, 7});
  return [&text] {
    VTextFormatSheet sheet(nullptr, text);
    // This sheet tells by its result whether there is a change, not by commands.
    if (sheet.DoModal() == IDOK) CHECK(!sheet.GetResult());
  };
}
Edit editFieldInText(FormatReport& report, std::string_view) {
  RDTextObject& text = addMixedText(report);
  return [&text] {
    // The field is looked up at each opening, so no reference to it is kept between the runs.
    VEmbeddedFieldPropertySheet sheet(nullptr, text, *text.GetFieldElement(0));
    if (sheet.DoModal() == IDOK) CHECK(!sheet.AddChangeCommands());
  };
}

Edit editPicture(FormatReport& report, std::string_view name) {
  auto& picture = report.add(std::make_unique<RDBlobFieldObject>(&report.details(), &report.field(name)));
  // One unit more than 2 by 1 inches, so the size does not survive rounding. It is set before the
  // crop and scale are worked out.
  picture.SetNaturalSize({2881, 1441});
  picture.ComputeCropScale({});
  makeOdd(report, picture);
  return editorOf<VPictureFormatSheet>(picture);
}
Edit editSubreport(FormatReport& report, std::string_view) {
  // The inner report must exist first, because the object refers to it by its number.
  const uint32_t inner = addSubreport(report.document()).GetDocument()->GetSubdocumentNumber();
  auto& subreport =
      report.add(std::make_unique<RDSubreportObject>(&report.details(), report.font(), Color{}, inner));
  makeOdd(report, subreport);
  return editorOf<VSubreportPropertySheet>(subreport);
}
Edit editCrossTab(FormatReport& report, std::string_view) {
  RDReportObject& grid = addCrossTab(
      report.details(),
      {.rows = {"Customers.Name"}, .columns = {"Orders.Shipped"}, .summaries = {"Orders.Amount"}});
  return editorOf<VObjectPropertySheet>(grid);
}

Edit editLine(FormatReport& report, std::string_view) {
  // Both ends are in the same section, and with the same height the line is level.
  const DrawingSpan span{&report.details(), {100, 0}, &report.details(), {2000, 0}};
  return drawingEditorOf(
      report.add(std::make_unique<RDLineObject>(span, DrawingPen{vrLSDoubleLine, 250, Color(0x123456)})));
}
Edit editBox(FormatReport& report, std::string_view) {
  const DrawingSpan span{&report.details(), {100, 0}, &report.details(), {2000, 200}};
  return drawingEditorOf(report.add(std::make_unique<RDBoxObject>(
      span, DrawingPen{vrLSDoubleLine, 250, Color(0x123456)}, Color(0x654321))));
}

// The maker builds the object in a fresh report and returns the function that opens its sheet. The
// caption must match the sheet's title resource, since the script is queued for it: the selected
// text has its own. Field types take turns with and without formulas.
const struct {
  const char* name;
  Edit (*make)(FormatReport&, std::string_view field);
  const char* field = "";
  uint32_t caption = textId::formatEditor;
} kSheets[] = {
    {"text field", editField<false>, "Customers.Name"},
    {"memo", editField<true>, "Orders.Notes"},
    {"whole number", editField<false>, "Orders.Quantity"},
    {"number", editField<true>, "Orders.Discount"},
    {"currency", editField<false>, "Orders.Amount"},
    {"date", editField<true>, "Orders.Date"},
    {"time", editField<false>, "Orders.Time"},
    {"date and time", editField<true>, "Orders.Stamp"},
    {"boolean", editField<false>, "Orders.Shipped"},
    {"text", editText},
    {"selected text", editSelectedText, "", textId::textFormat},
    {"field in a text", editFieldInText},
    {"picture", editPicture, "Orders.Photo"},
    {"subreport", editSubreport},
    {"cross-tab", editCrossTab},
    {"line", editLine},
    {"box", editBox},
};

// ---- The user

// Shows every page, and answers how many there are.
int visitAll(uint32_t caption, const Edit& edit) {
  // The step below changes this through a reference while edit() runs, so it is still alive then.
  int count = 0;
  DialogScript(uint16_t(caption))
      .step("all pages",
            [&](CDialog& dialog) {
              // A cast to a reference throws if the dialog is no property sheet, so the step
              // cannot go on with a wrong one.
              auto& sheet = dynamic_cast<CPropertySheet&>(dialog);
              // If a page does not open, the step fails and the count stays at that page's number.
              // Otherwise it ends as the number of pages.
              for (count = 0; count < sheet.GetPageCount(); ++count)
                if (!sheet.SetActivePage(count)) return false;
              return true;
            })
      .press(IDOK)
      .queue();
  // The script has to be queued before the sheet opens, because DoModal() returns only when the
  // sheet is closed.
  edit();
  return count;
}

// Changes one page for each opening. Cancel then has to drop the changes of that page alone, so a
// failure can be traced to it.
void changeAndCancel(uint32_t caption, const Edit& edit, int page) {
  DialogScript(uint16_t(caption))
      .step("change all",
            [&](CDialog& dialog) {
              auto& sheet = dynamic_cast<CPropertySheet&>(dialog);
              if (!sheet.SetActivePage(page)) return false;
              // The page must be the active one first, as the changes are made on whichever page
              // is in front.
              return changesEverything()(*sheet.GetActivePage());
            })
      .press(IDCANCEL)
      .queue();
  edit();
}

}  // namespace

TEST_CASE(
    "the sheets for all kinds of objects change nothing that the user did not change, or has cancelled") {
  for (const auto& one : kSheets) {
    INFO(std::string(one.name));
    FormatReport report;
    const Edit edit = one.make(report, one.field);
    // Building the object may have marked the document. Cleared once here, the mark must stay off
    // through both units and each opening.
    report.document().SetModified(false);
    // What uses the fields is noted beside the saved report, because a formula written and then
    // cancelled could leave a use behind that the file does not show.
    const std::string before = report.save(), uses = usesOf(report.fields());
    for (const MeasurementSystem system : {MeasurementSystem::Inches, MeasurementSystem::Centimetres}) {
      const MeasuredIn unit(system);
      // The first pass presses OK and also gives the number of pages for the loop below.
      const int pages = visitAll(one.caption, edit);
      CHECK(DialogScript::failures() == "");
      CHECK(report.save() == before);
      for (int page = 0; page < pages; ++page) {
        INFO("page ", page);
        changeAndCancel(one.caption, edit, page);
        CHECK(DialogScript::failures() == "");
      }
      // Compared after the last page, so anything left by one of the cancelled sheets shows up
      // here.
      CHECK(report.save() == before);
      CHECK(usesOf(report.fields()) == uses);
    }
    CHECK(!report.document().IsModified());
  }
}

}  // namespace vr::unchanged_sheets
