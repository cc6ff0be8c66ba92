// The Format Editor for the value of a field: in an object, within a text, and as a default.
#include "designer/format/field_sheets.h"

#include "dialogs/boolean-format.h"
#include "dialogs/common-format.h"
#include "report/fields/special_fields.h"
#include "support/cross_tab.h"
#include "support/field_uses.h"
#include "support/format_pages.h"
#include "support/test_pch.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Answers the tabs of the pages.
template <class Sheet>
std::string play(Sheet& sheet, uint16_t page, const DialogScript& steps, int button = IDOK) {
  std::string pages;
  DialogScript(uint16_t(textId::formatEditor))
      .expect([&](CDialog& open) {
        pages = tabsOf(dynamic_cast<CPropertySheet&>(open));
        return true;
      })
      .step("page " + std::to_string(page), onPage(steps))
      .press(uint16_t(button))
      .queue();
  CHECK(sheet.DoModal() == button);
  CHECK(DialogScript::failures() == "");
  return pages;
}

struct TextWithField : FormatReport {
  TextWithField() {
    text.GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(field("Orders.Shipped"), font()));
    text.RebuildFieldIndex();
    must(text.EnsureEngineDocument());
  }
  RDTextObject& text = addText("Shipped: ");
};

}  // namespace

TEST_CASE("a boolean field prints in the words that were chosen") {
  FormatReport report;
  RDFieldObject& shipped = report.addField("Orders.Shipped");
  VFieldObjectPropertySheet sheet(nullptr, shipped, FormatTab::Value);
  CHECK(play(sheet, booleanPage::kTemplate,
             DialogScript(booleanPage::kTemplate)
                 .select(booleanPage::kOutputType, "Yes or No")
                 .step("look", looksRight("boolean-page"))) == "Common, Border, Font, Boolean*, Hyperlink");
  must(report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  CHECK(shipped.GetFieldFormat()->boolean->outputType == vrYesOrNo);
  CHECK(report.document().IsModified());
}

TEST_CASE("fields of several types have no page for the value") {
  FormatReport report;
  for (const char* field : {"Orders.Shipped", "Customers.Name"}) {
    VFieldObjectPropertySheet sheet(nullptr, report.addField(field), FormatTab::Value, SelectedValues::Mixed);
    CHECK(play(sheet, commonPage::kTemplate, DialogScript(commonPage::kTemplate)) ==
          "Common*, Border, Font, Hyperlink");
  }
}

TEST_CASE("a formula of the editor is the object's own after OK, and gone after Cancel") {
  FormatReport report;
  RDFieldObject& shipped = report.addField("Orders.Shipped");
  const std::string uses = usesOf(report.fields());
  for (const int button : {IDCANCEL, IDOK}) {
    VFieldObjectPropertySheet sheet(nullptr, shipped);
    const auto steps = DialogScript(booleanPage::kTemplate)
                           .step("formula", writesFormula(booleanPage::kOutputTypeFormula,
                                                          "If CurrentFieldValue Then 2 Else 4"));
    play(sheet, booleanPage::kTemplate, steps, button);
    if (button == IDOK) must(report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  }
  const RDFormulaFieldDefinition* words =
      shipped.GetFieldFormat()->boolean.GetFormula(BooleanAttribute::OutputType);
  REQUIRE(words);
  CHECK(words->IsCompiled());
  CHECK(words->GetUseCount() == 1);
  must(shipped.SetFieldFormat({}));
  CHECK(usesOf(report.fields()) == uses);
}

TEST_CASE("the font, the spacing and the indents of a sample reach the field") {
  struct Sheet : VFieldObjectPropertySheet {
    using VFieldObjectPropertySheet::VFieldObjectPropertySheet;
    FormatSample& sample() { return sample_; }
  };
  FormatReport report;
  RDFieldObject& name = report.addField("Customers.Name");
  Sheet sheet(nullptr, name);
  CHECK(!sheet.AddChangeCommands());
  sheet.sample().fontColour.SetColour(Color(0xFF));
  sheet.sample().characterSpacing = 30;
  sheet.sample().paragraph.leftIndent = 720;
  must(report.document().SubmitCommand(sheet.AddChangeCommands()));
  CHECK(name.GetFontColour()->GetColour() == Color(0xFF));
  CHECK(name.GetFieldFormat()->string->characterSpacing == 30);
  CHECK(name.GetFieldFormat()->string->leftIndent == 720);
}

TEST_CASE("all objects with the same group's name take its format") {
  FormatReport report;
  RDFieldDefinition& name =
      *report.addGroup(report.field("Orders.Shipped")).GetGroupOptions().GetGroupNameField();
  const auto add = [&]() -> RDFieldObject& {
    return report.add(std::make_unique<RDFieldObject>(&report.details(), &name, report.font()));
  };
  RDFieldObject &one = add(), &other = add();
  VFieldObjectPropertySheet sheet(nullptr, one);
  play(sheet, commonPage::kTemplate,
       DialogScript(commonPage::kTemplate).check(commonPage::kSuppressDuplicates));
  must(report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  CHECK(other.GetFieldFormat()->common->suppressIfDuplicated);
}

TEST_CASE("the headings of a cross-tab take the formats that are chosen for them") {
  FormatReport report;
  RDCrossTabObject& orders = addCrossTab(
      report.details(),
      {.rows = {"Customers.Country"}, .columns = {"Orders.Shipped"}, .summaries = {"Orders.Amount"}});
  RDFieldObject& heading = *orders.GetDefinition().GetAt(Axis::Columns, 1)->GetLabel();
  VFieldObjectPropertySheet sheet(nullptr, heading, FormatTab::Value);
  play(sheet, booleanPage::kTemplate,
       DialogScript(booleanPage::kTemplate).select(booleanPage::kOutputType, "Yes or No"));
  must(report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  CHECK(heading.GetFieldFormat()->boolean->outputType == vrYesOrNo);
}

TEST_CASE("a field within a text gets another format, and its old one back") {
  TextWithField report;
  RDTextObject& text = report.text;
  const auto words = [&] {
    REQUIRE(text.GetFieldElementCount() == 1);
    return text.GetFieldElement(0)->GetFieldFormat().boolean->outputType;
  };
  VEmbeddedFieldPropertySheet sheet(nullptr, text, *text.GetFieldElement(0));
  CHECK(play(sheet, booleanPage::kTemplate,
             DialogScript(booleanPage::kTemplate).select(booleanPage::kOutputType, "1 or 0")) ==
        "Boolean*, Font");
  must(report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  CHECK(words() == vrOneOrZero);
  must(report.document().Undo());
  CHECK(words() == vrTrueOrFalse);
  must(report.document().Redo());
  CHECK(words() == vrOneOrZero);
  CHECK(text.GetText() == "Shipped: []");
}

TEST_CASE("a field that has left its text cannot be formatted there") {
  TextWithField report;
  RDTextObject& text = report.text;
  VEmbeddedFieldPropertySheet sheet(nullptr, text, *text.GetFieldElement(0));
  must(text.GetEngineDocument()->ReplaceAllText("Shipped"));
  play(sheet, booleanPage::kTemplate,
       DialogScript(booleanPage::kTemplate).select(booleanPage::kOutputType, "1 or 0"));
  DialogScript::answer("Not supported.", IDOK);
  CHECK(!sheet.AddChangeCommands());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("default formats are changed without a report, and only by OK") {
  RDReportObjectFormat object;
  RDAdornmentType border;
  RDFieldFormat field;
  for (const int button : {IDCANCEL, IDOK}) {
    VDefaultFieldFormatSheet sheet(nullptr, FieldType::Boolean, {object, border, field});
    CHECK(play(sheet, booleanPage::kTemplate,
               DialogScript(booleanPage::kTemplate).select(booleanPage::kOutputType, "T or F"),
               button) == "Common*, Boolean, Border, Hyperlink");
    CHECK(field.boolean->outputType == vrTrueOrFalse);
    if (button == IDOK) sheet.Apply();
  }
  CHECK(field.boolean->outputType == vrTOrF);
}
