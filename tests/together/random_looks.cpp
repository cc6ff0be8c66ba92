#include "random_looks.h"

#include "framework/draw/font_manager.h"
#include "orders/report_parts.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/formats/section_options.h"
#include "report/objects/object_format.h"
#include "report/text/field_element.h"
#include "report/text/paragraph.h"
#include "report/text/text_object.h"
#include "support/test_report.h"

namespace vr {
namespace random_looks {

struct Decision {
  SectionOption option;
  const char* formula;
};
constexpr Decision kDecisions[] = {
    {SectionOption::NewPageAfter, "RecordNumber mod 9 = 0"},
    {SectionOption::NewPageBefore, "{sales.pieces} = 7"},
    {SectionOption::KeepTogether, "{sales.pieces} > 5"},
    {SectionOption::ResetPageNumberAfter, "{sales.pieces} = 3"},
    {SectionOption::PrintAtBottomOfPage, "{sales.pieces} = 8"},
    {SectionOption::SuppressIfBlank, "{sales.pieces} < 5"},
};
constexpr const char* kShownInTexts[] = {
    "{sales.note}",
    "{sales.price}",
    "{sales.html}",
    "PageNumber",
    "\"of \" + ToText (TotalPageCount, 0)",
    "WhilePrintingRecords; NumberVar seen := seen + 1; seen",
    "Previous ({sales.id})",
    "Next ({sales.pieces})",
    "if OnFirstRecord then \"first\" else if OnLastRecord then \"last\""};

RDFormulaFieldDefinition& formula(RDReportDefinition& report, std::string name, const char* text,
                                  const FormulaRole& role = {}) {
  RDFormulaFieldDefinition* made = nullptr;
  must(report.GetFieldManager().AddFormulaField(std::move(name), role, made));
  made->SetFormulaText(text);
  return *made;
}

// A text between other texts, which grows with its fields.
void addTextWithFields(RDReportDefinition& report, RDSection& section, Chance& chance) {
  auto text = std::make_unique<RDTextObject>(&section);
  const FontRef font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  RDParagraph& paragraph = text->AddParagraph(std::make_unique<RDParagraph>(text.get()));
  for (uint32_t i = 0, fields = 1 + chance.below(3); i < fields; ++i) {
    paragraph.AddElement(makeRef<RDTextElement>(i ? " and " : "Shows ", font.get(), Color{}));
    RDFieldDefinition& field = formula(report, "In text " + std::to_string(i), chance.any(kShownInTexts));
    paragraph.AddElement(makeRef<RDFieldElement>(field, font));
  }
  text->RebuildFieldIndex();
  RDReportObjectFormat format = *text->GetObjectFormat();
  format.edit().canGrow = true;
  must(text->SetObjectFormat(format));
  section.SetHeight(kLine);
  report.InsertObject(std::move(text), section, {0, 0, 4000, kLine});
}

}  // namespace random_looks

void addRandomLooks(RDReportDefinition& report, Chance& chance) {
  using namespace random_looks;
  std::vector<RDSection*> body;
  for (RDSection* section : report.GetSections())
    if (section->GetAreaKind() != AreaKind::Page && section->GetAreaKind() != AreaKind::Report)
      body.push_back(section);
  for (uint32_t left = chance.below(3); left; --left) {
    const auto& [option, text] = chance.any(kDecisions);
    RDFormulaFieldDefinition& decides =
        formula(report, std::string(kUnnamedFormula), text, {FLFormulaKind::Format, kFlagAttribute});
    body[chance.below(body.size())]->GetDesignOptions().SetFormula(option, &decides);
  }
  if (chance.oneIn(6)) {
    report.settings.kind = ReportKind::MultipleColumns;
    report.settings.layout = {.width = 5000,
                              .horizontalGap = 200,
                              .printingDirection = int32_t(chance.below(2)),
                              .formatGroups = chance.oneIn(3)};
  }
  if (chance.oneIn(2)) return;
  RDArea& area = report.GetDetailArea()->GetHeaderArea();
  RDSection& section =
      report.InsertSection(area.GetSections()[0]->CreateSection(uint16_t(area.GetSections().GetSize())));
  addTextWithFields(report, section, chance);
}

}  // namespace vr
