#include "designer/format/objects/subreport_sheet.h"

#include "designer/format/format_changes.h"
#include "framework/draw/font_manager.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

enum : uint16_t {
  kOnDemand = 17257,
  kOnDemandLabel = 17258,
  kOnDemandFormula = 16711,
  kPreviewTabFormula = 16811,
  kReimport = 17550,
};

constexpr FormatRow<SubreportSettings> kSubreportRows[] = {
    format_rows::check<&SubreportSettings::onDemand>(kOnDemand),
    format_rows::invertedCheck<&SubreportSettings::importsOnlyOnRequest>(kReimport),
};

constexpr Color kLinkColour{0xFF0000};  // blue

}  // namespace

// ---- The settings

SubreportSettings::SubreportSettings(const RDSubreportObject& subreport) : onDemand(subreport.IsOnDemand()) {
  const RDReportDocument* document = subreport.GetSubreportDocument();
  isImported = document && !document->importInfo.path.empty();
  importsOnlyOnRequest = !document || document->importInfo.onlyOnRequest;
  SetFormula(Caption::OnDemand, RDFormulaFieldDefinition::Duplicate(subreport.GetOnDemandCaptionFormula()));
  SetFormula(Caption::PreviewTab,
             RDFormulaFieldDefinition::Duplicate(subreport.GetPreviewTabCaptionFormula()));
}

void SubreportSettings::ApplyTo(RDSubreportObject& subreport, bool& changed) const {
  if (onDemand != subreport.IsOnDemand()) {
    subreport.SetOnDemand(onDemand);
    changed = true;
  }
  RDReportDocument* document = subreport.GetSubreportDocument();
  if (document && importsOnlyOnRequest != document->importInfo.onlyOnRequest) {
    document->importInfo.onlyOnRequest = importsOnlyOnRequest;
    document->SetModified(true);
    changed = true;
  }
  if (!isSameFormula(GetFormula(Caption::OnDemand), subreport.GetOnDemandCaptionFormula())) {
    subreport.SetOnDemandCaptionFormula(GetFormula(Caption::OnDemand));
    changed = true;
  }
  if (!isSameFormula(GetFormula(Caption::PreviewTab), subreport.GetPreviewTabCaptionFormula())) {
    subreport.SetPreviewTabCaptionFormula(GetFormula(Caption::PreviewTab));
    changed = true;
  }
}

// ---- The page

void VSubreportFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  using Caption = SubreportSettings::Caption;
  VFormatPage::Init(sample, owner);
  AddRows(settings_, kSubreportRows);
  formulas_.Add(kOnDemandFormula, settings_, Caption::OnDemand, kTextAttribute,
                FormulaName::OnDemandSubreport);
  formulas_.Add(kPreviewTabFormula, settings_, Caption::PreviewTab, kTextAttribute,
                FormulaName::SubreportTabText);
}

// What opens on demand looks like a link.
void VSubreportFormatPage::OnRowChanged(uint16_t control) {
  if (control != kOnDemand) return;
  RDFontColour& look = sample().fontColour;
  look.SetColour(settings_.onDemand ? kLinkColour : Color{});
  if (!look.GetFont()) return;
  FontKey font = look.GetFont()->GetKey();
  font.underline = settings_.onDemand;
  if (LogicalFont* changed = fonts_.GetFont(font)) look.SetFont(changed);
}

void VSubreportFormatPage::UpdateControls() {
  VFormatPage::UpdateControls();
  enable({kOnDemandLabel, kOnDemandFormula}, settings_.onDemand);
  enable(kReimport, settings_.isImported);
}

// ---- The sheet

VSubreportPropertySheet::VSubreportPropertySheet(CWnd* parent, RDSubreportObject& subreport, FormatTab start)
    : VObjectPropertySheet(parent, &subreport, MakeObjectSample(subreport), formulasOf(subreport), start),
      settings_(subreport),
      subreport_(settings_, *subreport.GetReportDefinition()->GetFontManager()),
      font_(*subreport.GetReportDefinition()->GetFontManager()) {
  Add(common_, FormatTab::Common);
  Add(border_, FormatTab::Border);
  Add(subreport_, FormatTab::Subreport);
  Add(font_, FormatTab::Font);
}

ErrorCode VSubreportPropertySheet::ApplyChanges(bool& changed) {
  if (auto e = VObjectPropertySheet::ApplyChanges(changed)) return e;
  auto& subreport = static_cast<RDSubreportObject&>(*object_);
  settings_.ApplyTo(subreport, changed);
  if (isSameFormat(sample_.fontColour, before_.fontColour)) return 0;
  changed = true;
  subreport.SetFontColour(sample_.fontColour);
  return 0;
}

}  // namespace vr
