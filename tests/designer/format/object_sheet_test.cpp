// The Format Editor: what Common and Border do, and how it reaches the objects.
#include "designer/format/object_sheet.h"

#include "designer/format/format_changes.h"
#include "dialogs/border-format.h"
#include "dialogs/common-format.h"
#include "report/commands/formats/look_commands.h"
#include "report/objects/subreport_object.h"
#include "support/cross_tab.h"
#include "support/field_uses.h"
#include "support/format_pages.h"
#include "support/test_pch.h"
#include "text_ids.h"

using namespace vr;

namespace {

RDCrossTabObject& addCrossTab(FormatReport& report) {
  return vr::addCrossTab(
      report.details(),
      {.rows = {"Customers.Name"}, .columns = {"Orders.Shipped"}, .summaries = {"Orders.Amount"}});
}
RDReportObject& addCell(FormatReport& report) {
  const RDCrossTabObject& grid = addCrossTab(report);
  return *grid.GetObjectAtLocation({.cell = {0, 0, 0, 0xFFFF}});
}
RDReportObject& addSubreportObject(FormatReport& report) {
  const RDReportDefinition& inner = addSubreport(report.document());
  return report.add(std::make_unique<RDSubreportObject>(&report.details(), nullptr, Color{},
                                                        inner.GetDocument()->GetSubdocumentNumber()));
}

DialogScript common() {
  return DialogScript(commonPage::kTemplate);
}
DialogScript border() {
  return DialogScript(borderPage::kTemplate);
}

void edit(const FormatReport& report, RDReportObject& object, std::vector<DialogScript> pages,
          int button = IDOK) {
  DialogScript script{uint16_t(textId::formatEditor)};
  for (const DialogScript& page : pages) script.step("page", onPage(page));
  script.press(uint16_t(button)).queue();
  VObjectPropertySheet sheet(nullptr, object);
  if (sheet.DoModal() == IDOK)
    CHECK(report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()) == 0);
  CHECK(DialogScript::failures() == "");
}

std::function<bool(CDialog&)> finds(std::string where, bool (CWnd::*state)() const, std::vector<uint16_t> ids,
                                    bool expected) {
  return [=](CDialog& page) {
    for (uint16_t id : ids) {
      INFO(where << " " << id);
      CHECK((page.GetDlgItem(id)->*state)() == expected);
    }
    return true;
  };
}

}  // namespace

TEST_CASE("the Common page changes what the user changes") {
  using enum commonPage::Id;
  struct Expected {
    RDReportObjectFormatInstance object;
    uint16_t mostLines = 0;
    bool suppressDuplicates = false;
  };
  const struct {
    std::string_view field;
    DialogScript change;
    std::function<void(Expected&)> expect;
  } cases[] = {
      {"Orders.Amount", common().check(kSuppress),
       [](Expected& e) {
         e.object.shown = false;
       }},
      {"Orders.Amount", common().select(kAlignment, "Centered"),
       [](Expected& e) {
         e.object.horAlignment = vrHorCenterAlign;
       }},
      {"Orders.Amount", common().check(kKeepTogether, false).check(kSuppressDuplicates),
       [](Expected& e) {
         e.object.keepTogether = false;
         e.suppressDuplicates = true;
       }},
      {"Orders.Amount", common().select(kRotation, "270"),
       [](Expected& e) {
         e.object.rotation = 270;
       }},
      {"Customers.Name", common().check(kCanGrow).setText(kMostLines, "3"),
       [](Expected& e) {
         e.object.canGrow = true;
         e.mostLines = 3;
       }},
      {"Customers.Name", common().check(kCanGrow).setText(kMostLines, "3").setText(kMostLines, " 4"),
       [](Expected& e) {
         e.object.canGrow = true;
         e.mostLines = 4;
       }},
      // A turned text cannot grow, and has no limit then.
      {"Customers.Name", common().check(kCanGrow).setText(kMostLines, "3").select(kRotation, "90"),
       [](Expected& e) {
         e.object.rotation = 90;
       }},
  };
  for (const auto& one : cases) {
    FormatPages pages(one.field);
    Expected expected{*pages.sample.object};
    one.expect(expected);
    pages.play<VCommonFormatPage>(one.change);
    CHECK(*pages.sample.object == expected.object);
    CHECK(pages.sample.field->string->maxNumberOfLines == expected.mostLines);
    CHECK(pages.sample.field->common->suppressIfDuplicated == expected.suppressDuplicates);
  }
}

TEST_CASE("the Common page is not left with a limit of lines that is none") {
  using enum commonPage::Id;
  FormatReport report;
  RDReportObject& name = report.addField("Customers.Name");
  DialogScript::answer("65535", IDOK);
  DialogScript(uint16_t(textId::formatEditor))
      .step("limit", onPage(common().check(kCanGrow).setText(kMostLines, "70000")))
      .select(AFX_IDC_TAB_CONTROL, "Border")
      .expect([](CDialog& sheet) {
        CHECK(dynamic_cast<CPropertySheet&>(sheet).GetActivePage()->templateId() == kTemplate);
        CHECK(CWnd::GetFocus()->GetDlgCtrlID() == kMostLines);
        return true;
      })
      .step("limit", onPage(common().setText(kMostLines, "7")))
      .select(AFX_IDC_TAB_CONTROL, "Border")
      .press(IDOK)
      .queue();
  VObjectPropertySheet sheet(nullptr, name);
  CHECK(sheet.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  CHECK(sheet.GetSample().field->string->maxNumberOfLines == 7);
}

TEST_CASE("pages show what an object of its kind has") {
  using enum commonPage::Id;
  const struct {
    std::string name;
    std::function<RDReportObject&(FormatReport&)> add;
    std::vector<uint16_t> hidden, disabled;  // on Common
  } kinds[] = {
      {"text",
       [](FormatReport& r) -> RDReportObject& { return r.addText(); },
       {kSuppressDuplicatesFormula, kAlignmentFormula},
       {kMostLines}},
      {"string",
       [](FormatReport& r) -> RDReportObject& { return r.addField("Customers.Name"); },
       {kSuppressBlankLines},
       {kMostLines}},
      {"number",
       [](FormatReport& r) -> RDReportObject& { return r.addField("Orders.Amount"); },
       {kSuppressBlankLines},
       {kCanGrow, kCanGrowFormula}},
      {"subreport", addSubreportObject, {kSuppressDuplicates, kRotation}, {kMostLines}},
      {"grid",
       [](FormatReport& r) -> RDReportObject& { return addCrossTab(r); },
       {kSuppressDuplicates, kRotation},
       {kAlignment, kKeepTogether, kCanGrow}},
      {"cell", addCell, {kSuppressBlankLines}, {kCanGrow}},
  };
  for (const auto& kind : kinds) {
    FormatReport report;
    RDReportObject& object = kind.add(report);
    edit(report, object,
         {common()
              .expect(finds(kind.name, &CWnd::IsWindowVisible, kind.hidden, false))
              .expect(finds(kind.name, &CWnd::IsWindowEnabled, kind.disabled, false))
              .step("look", looksRight("common-" + kind.name)),
          border()
              .expect(finds(kind.name, &CWnd::IsWindowEnabled, {borderPage::kTightHorizontal},
                            kind.name != "text"))
              .check(borderPage::kHasBackground)
              .select(borderPage::kTopLineStyle, "Double")
              .step("look", looksRight("border-" + kind.name))});
  }
}

TEST_CASE("the Border page changes the border of the object, which keeps within its section") {
  using enum borderPage::Id;
  FormatReport report;
  RDReportObject& amount = report.addField("Orders.Amount");
  amount.SetRect({0, 0, 1000, 240});
  edit(report, amount,
       {border()
            .select(kLeftLineStyle, "Single")
            .select(kRightLineStyle, "Dashed")
            .check(kDropShadow)
            .check(kHasBackground)
            .select(kBackgroundColour, "Yellow")
            .select(kBorderColour, "Red")});
  const RDAdornmentTypeInstance& now = **amount.GetAdornment();
  CHECK(now.leftLineStyle == vrLSSingleLine);
  CHECK(now.rightLineStyle == vrLSDashLine);
  CHECK(now.topLineStyle == vrLSNoLine);
  CHECK(now.dropShadow);
  CHECK(now.borderColour == Color(0x0000FF));
  CHECK(now.backColour == Color(0x00FFFF));
  CHECK(amount.GetPosition().x > 0);
  CHECK(amount.GetFullRect().left == 0);

  edit(report, amount, {border().check(kHasBackground, false)});
  CHECK((*amount.GetAdornment())->backColour == kNoColour);
}

TEST_CASE("the Format Editor changes nothing that the user did not change") {
  using enum commonPage::Id;
  FormatReport report;
  RDFieldObject& name = report.addField("Customers.Name");
  RDTextObject& text = report.addText();
  for (RDReportObject* object : {static_cast<RDReportObject*>(&name), static_cast<RDReportObject*>(&text)}) {
    RDReportObjectFormat format = *object->GetObjectFormat();
    format.edit().horAlignment = 7;  // a formula may give it
    format.edit().canGrow = true;
    format.edit().hyperlink = "http://example.org";
    format.SetFormula(ObjectAttribute::Suppress, report.conditional(kFlagAttribute, "False"));
    must(object->SetObjectFormat(format));
    RDAdornmentType odd = *object->GetAdornment();
    odd.edit().leftLineStyle = kOpenSide;
    odd.edit().borderColour = Color(0x123456);
    odd.edit().lineWidth = 250;
    odd.SetFormula(BorderAttribute::BackColour, report.conditional(kNumberAttribute, "255"));
    must(object->SetAdornment(odd));

    report.document().SetModified(false);
    const std::string before = report.save(), uses = usesOf(report.fields());
    edit(report, *object, {common(), border()});
    CHECK(report.save() == before);
    CHECK(!report.document().IsModified());
    const DialogScript all[] = {common()
                                    .check(kSuppress)
                                    .select(kAlignment, "Right")
                                    .select(kRotation, "90")
                                    .step("formula", writesFormula(kSuppressFormula, "True"))
                                    .step("formula", writesFormula(kToolTipFormula, "\"tip\"")),
                                border()
                                    .select(borderPage::kLeftLineStyle, "Single")
                                    .check(borderPage::kDropShadow)
                                    .check(borderPage::kHasBackground)};
    edit(report, *object, {all[0], all[1]}, IDCANCEL);
    CHECK(report.save() == before);
    CHECK(usesOf(report.fields()) == uses);

    edit(report, *object, {all[0], all[1]});
    CHECK(!isSameFormat(*object->GetObjectFormat(), format));
    must(report.document().Undo());
    CHECK(isSameFormat(*object->GetObjectFormat(), format));
    CHECK(isSameFormat(*object->GetAdornment(), odd));
    CHECK(usesOf(report.fields()) == uses);
  }
}

TEST_CASE("other objects take what was changed, and keep the rest") {
  FormatReport report;
  RDReportObject &amount = report.addField("Orders.Amount"), &text = report.addText();
  RDReportObjectFormat own = *text.GetObjectFormat();
  own.edit().keepTogether = false;
  must(text.SetObjectFormat(own));

  FormatSample before = MakeObjectSample(amount), now = before;
  now.object.edit().shown = false;
  now.object.SetFormula(ObjectAttribute::ToolTipText, report.conditional(kTextAttribute, "\"tip\""));
  now.border.edit().topLineStyle = vrLSSingleLine;
  FormatCommands changes;
  AddObjectChanges(text, before, now, changes);
  must(report.document().SubmitCommand(MakeFormatCommand(report.document(), std::move(changes))));
  CHECK(!(*text.GetObjectFormat())->shown);
  CHECK(!(*text.GetObjectFormat())->keepTogether);
  CHECK(text.GetObjectFormat()->GetFormula(ObjectAttribute::ToolTipText)->GetFormulaText() == "\"tip\"");
  CHECK((*text.GetAdornment())->topLineStyle == vrLSSingleLine);
}
