// The Format Editor for subreports: when they open, their captions, and the captions' font.
#include "designer/format/objects/subreport_sheet.h"

#include "designer/format/text/played_sheet.h"
#include "dialogs/font-format.h"
#include "dialogs/subreport-format.h"
#include "report/objects/subreport_object.h"
#include "support/field_uses.h"

using namespace vr;

namespace {

// Holds a subreport and the object that shows it in the details section. Changes made on the sheet
// are submitted to the outer document, and only after OK.
struct SubreportInReport : FormatReport {
  void edit(const std::vector<DialogScript>& pages, int button = IDOK) {
    VSubreportPropertySheet sheet(nullptr, object, FormatTab::Subreport);
    playSheet(sheet, pages, button);
    if (button == IDOK) must(document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  }
  // Returns a reference, so tests can assign where the subreport came from and later see what the
  // sheet did to it.
  SubreportImportInfo& import() { return inner.importInfo; }

  // Must stay above the object, since members are initialized in the order of their declaration
  // and the object needs the number of this document.
  RDReportDocument& inner = *addSubreport(document()).GetDocument();
  RDSubreportObject& object =
      add(std::make_unique<RDSubreportObject>(&details(), font(), Color{}, inner.GetSubdocumentNumber()));
};

DialogScript subreportPage() {
  return DialogScript(subreportFormatPage::kTemplate);
}
// The comparison is the result of the step itself, so an expected value of false checks that a
// control is disabled.
std::function<bool(CDialog&)> isEnabled(uint16_t id, bool expected) {
  return [=](CDialog& page) {
    return page.GetDlgItem(id)->IsWindowEnabled() == expected;
  };
}
// Returning "none" tells a missing formula from one whose text is empty.
std::string textOf(const RDFormulaFieldDefinition* formula) {
  return formula ? formula->GetFormulaText() : "none";
}

}  // namespace

TEST_CASE("a subreport on demand has a caption, and looks like a link") {
  using enum subreportFormatPage::Id;
  SubreportInReport report;
  // The caption formula can be written only once the subreport is on demand, while the one for the
  // preview tab is available from the start.
  report.edit({subreportPage()
                   .expect(isEnabled(kOnDemandFormula, false))
                   .step("formula", writesFormula(kPreviewTabFormula, "\"Tab\""))
                   .check(kOnDemand)
                   .expect(isEnabled(kOnDemandFormula, true))
                   .step("formula", writesFormula(kOnDemandFormula, "\"Open\""))
                   .step("look", looksRight("subreport-page")),
               DialogScript(objectFontPage::kTemplate).step("look", looksRight("object-font"))});
  CHECK(report.object.IsOnDemand());
  CHECK(textOf(report.object.GetOnDemandCaptionFormula()) == "\"Open\"");
  CHECK(textOf(report.object.GetPreviewTabCaptionFormula()) == "\"Tab\"");
  // One use is the object's own. A higher count would mean that the sheet had kept a use after
  // closing.
  CHECK(report.object.GetPreviewTabCaptionFormula()->GetUseCount() == 1);
  // The script chose neither colour nor underline. Both come from ticking the on-demand box, and
  // 0xFF0000 is blue because the high byte is blue.
  CHECK(report.object.GetFontColour()->GetColour() == Color(0xFF0000));
  CHECK(report.object.GetFontColour()->GetFont()->IsUnderline());

  report.edit({subreportPage()
                   .check(kOnDemand, false)
                   .step("formula", writesFormula(objectFontPage::kStyleFormula, "{Delete}"))});
  CHECK(!report.object.IsOnDemand());
  // Emptying the formula's text removes the formula itself, since an empty one would give "" here.
  CHECK(textOf(report.object.GetPreviewTabCaptionFormula()) == "none");
  // Once the subreport is no longer on demand, the look of a link goes too, colour and underline
  // alike.
  CHECK(report.object.GetFontColour()->GetColour() == Color{});
  CHECK(!report.object.GetFontColour()->GetFont()->IsUnderline());
}

TEST_CASE("the caption's font has a colour formula") {
  using enum objectFontPage::Id;
  SubreportInReport report;
  // Only the font page is visited. The subreport is not on demand, yet its caption's font can be
  // changed.
  report.edit({DialogScript(kTemplate)
                   .select(kStyle, "Bold")
                   .select(kColour, "Blue")
                   .step("formula", writesFormula(kColourFormula, "255"))});
  const RDFontColour& look = *report.object.GetFontColour();
  CHECK(look.GetFont()->GetWeight() == kBoldFontWeight);
  CHECK(look.GetColour() == Color(0xFF0000));
  // The formula is stored beside the fixed colour and does not replace it: blue stays, although
  // the formula gives 255, which is red.
  CHECK(textOf(look.GetFormula(FontAttribute::Colour)) == "255");
}

TEST_CASE("only a subreport from a file can be imported again") {
  SubreportInReport report;
  // A new subreport has no file behind it, so there is nothing to import again.
  report.edit({subreportPage().expect(isEnabled(subreportFormatPage::kReimport, false))});
  report.import() = {"/reports/notes.rpt", {2451000, 60}, /*onlyOnRequest=*/true, {}};
  // Cleared so that the check at the end shows that the sheet itself marked the subreport as
  // modified.
  report.inner.SetModified(false);
  report.edit({subreportPage()
                   .expect(isEnabled(subreportFormatPage::kReimport, true))
                   .check(subreportFormatPage::kReimport)});
  // The box on the page means the opposite of the stored flag: ticking it turns onlyOnRequest off.
  CHECK(!report.import().onlyOnRequest);
  CHECK(report.inner.IsModified());
}

TEST_CASE("a subreport keeps what the user did not change, or has cancelled") {
  SubreportInReport report;
  report.object.SetPreviewTabCaptionFormula(report.conditional(kTextAttribute, "\"Tab\""));
  report.import() = {"/reports/notes.rpt", {2451000, 60}, /*onlyOnRequest=*/true, {}};
  // The setup above may count as a change, so the mark is cleared before the sheet opens.
  report.document().SetModified(false);
  // The saved report covers more than the properties on these pages, so any difference counts. The
  // uses are noted as well, to find formulas that a cancelled sheet leaves behind.
  const std::string before = report.save(), uses = usesOf(report.fields());
  // Both pages are opened and nothing is touched. Even after OK the report must be the same and
  // not count as modified.
  report.edit({subreportPage(), DialogScript(objectFontPage::kTemplate)});
  CHECK(report.save() == before);
  CHECK(!report.document().IsModified());
  report.edit({subreportPage()
                   .check(subreportFormatPage::kOnDemand)
                   .check(subreportFormatPage::kReimport)
                   .step("formula", writesFormula(objectFontPage::kFaceFormula, "\"Open\""))
                   .step("formula", writesFormula(objectFontPage::kStyleFormula, "\"Other\""))},
              IDCANCEL);
  CHECK(report.save() == before);
  CHECK(usesOf(report.fields()) == uses);
  // The flag belongs to the inner document and is therefore checked separately. The import box was
  // ticked, but Cancel must keep it as it was.
  CHECK(report.import().onlyOnRequest);
}
