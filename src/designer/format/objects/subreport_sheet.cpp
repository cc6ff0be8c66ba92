/*
 * Edits whether a subreport opens on demand, its two caption formulas, its reimport setting and
 * its font. SubreportSettings takes a working copy that the page changes, so the subreport stays
 * untouched until a command runs. On collecting, MakeCommand reads the subreport again, compares
 * it with the copy and returns a command just for a difference. The link look is set in the sample
 * instead and becomes a separate font command.
 */
#include "designer/format/objects/subreport_sheet.h"

#include "framework/draw/font_manager.h"
#include "report/commands/formats/look_commands.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// The reimport box shows the opposite of its member: it is ticked when `importsOnlyOnRequest` is
// false.
constexpr FormatRow<SubreportSettings> kSubreportRows[] = {
    format_rows::check<&SubreportSettings::onDemand>(subreportFormatPage::kOnDemand),
    format_rows::invertedCheck<&SubreportSettings::importsOnlyOnRequest>(subreportFormatPage::kReimport),
};

// The high byte is the blue one, as in a Windows COLORREF.
constexpr Color kLinkColour{0xFF0000};  // blue

}  // namespace

// ---- The settings

SubreportSettings::SubreportSettings(const RDSubreportObject& subreport) : onDemand(subreport.IsOnDemand()) {
  // Without a document the subreport counts as not imported and as importing only on request, so
  // the reimport box is unticked and disabled.
  const RDReportDocument* document = subreport.GetSubreportDocument();
  isImported = document && !document->importInfo.path.empty();
  importsOnlyOnRequest = !document || document->importInfo.onlyOnRequest;
  SetFormula(Caption::OnDemand, RDFormulaFieldDefinition::Duplicate(subreport.GetOnDemandCaptionFormula()));
  SetFormula(Caption::PreviewTab,
             RDFormulaFieldDefinition::Duplicate(subreport.GetPreviewTabCaptionFormula()));
}

namespace {

// The formulas are kept as descriptions, since a value of a command must hold no use of a field.
struct KeptSettings {
  // Equality of these values decides whether a command is needed, so a member added here must be
  // filled in both `read` and MakeCommand.
  bool onDemand = false, importsOnlyOnRequest = false;
  std::string toolTip;  // A change of `onDemand` empties it, so undo must bring it back.
  Snapshot captions;
  bool operator==(const KeptSettings&) const = default;
};

// Writes the formulas in the order of the list and stops at the first error. `set` reads them back
// by position, so callers must pass the on-demand caption first and the preview tab's second.
ErrorCode keepCaptions(const RDReportDefinition& report, Snapshot& kept,
                       std::initializer_list<RDFormulaFieldDefinition*> formulas) {
  return kept.write(report, [&](QMArchive& archive) -> ErrorCode {
    for (RDFormulaFieldDefinition* formula : formulas)
      if (auto e = RDFormulaFieldDefinition::SerializeConditionFormula(archive, formula)) return e;
    return 0;
  });
}

// The command's state is one KeptSettings value: `get` takes it from the subreport and `set` puts
// one in place, be it the new value or the earlier one.
class ChangeSubreportSettings : public ValueCommand<KeptSettings, ObjectCommand> {
 public:
  ChangeSubreportSettings(RDReportDocument& report, const RDSubreportObject& subreport, KeptSettings settings)
      : ValueCommand(std::move(settings), report, textId::changeFormat, subreport) {}

  // Static, because MakeCommand needs the present state before there is a command.
  static ErrorCode read(const RDSubreportObject& subreport, KeptSettings& settings) {
    const RDReportDocument* document = subreport.GetSubreportDocument();
    settings.onDemand = subreport.IsOnDemand();
    // The default without a document must match the one in SubreportSettings, or such a subreport
    // would seem changed at once.
    settings.importsOnlyOnRequest = !document || document->importInfo.onlyOnRequest;
    settings.toolTip = (*subreport.GetObjectFormat())->toolTipText;
    return keepCaptions(*subreport.GetReportDefinition(), settings.captions,
                        {subreport.GetOnDemandCaptionFormula(), subreport.GetPreviewTabCaptionFormula()});
  }

 private:
  ErrorCode get(KeptSettings& settings) const override {
    RDSubreportObject* subreport = nullptr;
    if (auto e = findObject(subreport)) return e;
    return read(*subreport, settings);
  }
  // What can fail, finding the subreport and reading both formulas, comes before the first setter.
  // An error therefore leaves the subreport as it was.
  ErrorCode set(const KeptSettings& settings) override {
    RDSubreportObject* subreport = nullptr;
    FormulaReference onDemand, previewTab;
    if (auto e = findObject(subreport)) return e;
    const ErrorCode failure =
        settings.captions.read(GetReportDefinition(), [&](QMArchive& archive) -> ErrorCode {
          for (FormulaReference* formula : {&onDemand, &previewTab})
            if (auto e = RDFormulaFieldDefinition::ReadConditionFormula(
                    archive, GetReportDefinition().GetFieldManager(), *formula))
              return e;
          return 0;
        });
    if (failure) return failure;
    subreport->SetOnDemandCaptionFormula(onDemand.get());
    subreport->SetPreviewTabCaptionFormula(previewTab.get());
    // SetOnDemand empties the tool tip, so the kept one is set after it. Say the tip was "Details"
    // when on-demand was turned on: undo calls SetOnDemand(false) and then sets "Details" again.
    if (settings.onDemand != subreport->IsOnDemand()) {
      subreport->SetOnDemand(settings.onDemand);
      subreport->SetToolTipText(settings.toolTip);
    }
    // This flag belongs to the subreport's own document, which must be marked as modified itself.
    // With no document there is nowhere to store it.
    if (RDReportDocument* document = subreport->GetSubreportDocument();
        document && document->importInfo.onlyOnRequest != settings.importsOnlyOnRequest) {
      document->importInfo.onlyOnRequest = settings.importsOnlyOnRequest;
      document->SetModified(true);
    }
    TellObjectChanged(*subreport, ChangeObjectContent);
    return 0;
  }
};

}  // namespace

// Errors from reading or writing the formulas are thrown, so null means that nothing differs.
std::unique_ptr<QMCommand> SubreportSettings::MakeCommand(const RDSubreportObject& subreport) const {
  const RDReportDefinition& report = *subreport.GetReportDefinition();
  KeptSettings own, wanted;
  QMThrowError(ChangeSubreportSettings::read(subreport, own));
  // With `onDemand` unchanged the present tool tip is carried over, so it makes no difference by
  // itself. Otherwise it is empty, as SetOnDemand would leave it.
  wanted = {onDemand, importsOnlyOnRequest, onDemand == own.onDemand ? own.toolTip : "", {}};
  // Formulas are compared in their written form, since the duplicates are other objects than the
  // subreport's own.
  QMThrowError(keepCaptions(report, wanted.captions,
                            {GetFormula(Caption::OnDemand), GetFormula(Caption::PreviewTab)}));
  if (wanted == own) return nullptr;
  return std::make_unique<ChangeSubreportSettings>(*report.GetDocument(), subreport, std::move(wanted));
}

// ---- The page

void VSubreportFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  using Caption = SubreportSettings::Caption;
  VFormatPage::Init(sample, owner);
  AddRows(settings_, kSubreportRows);
  // Both buttons work on the duplicates in `settings_`, from which MakeCommand later takes them.
  formulas_.Add(kOnDemandFormula, settings_, Caption::OnDemand, kTextAttribute,
                FormulaName::OnDemandSubreport);
  formulas_.Add(kPreviewTabFormula, settings_, Caption::PreviewTab, kTextAttribute,
                FormulaName::SubreportTabText);
}

// What opens on demand looks like a link.
void VSubreportFormatPage::OnRowChanged(uint16_t control) {
  if (control != kOnDemand) return;
  RDFontColour& look = sample().fontColour;
  // Turning on-demand off gives the default colour, not the one the text had before. The colour is
  // set even where there is no font to underline.
  look.SetColour(settings_.onDemand ? kLinkColour : Color{});
  if (!look.GetFont()) return;
  FontKey font = look.GetFont()->GetKey();
  font.underline = settings_.onDemand;
  // If the font manager has no such font, the present one stays and the colour alone changes.
  if (LogicalFont* changed = fonts_.GetFont(font)) look.SetFont(changed);
}

void VSubreportFormatPage::UpdateControls() {
  VFormatPage::UpdateControls();
  // The preview tab's formula is not tied to on-demand and is left alone here.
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
  // This page and the font page both change the sample's `fontColour`, so the link look also shows
  // up as a font change in CollectChanges.
  Add(subreport_, FormatTab::Subreport);
  Add(font_, FormatTab::Font);
}

void VSubreportPropertySheet::CollectChanges(FormatCommands& commands) const {
  VObjectPropertySheet::CollectChanges(commands);
  // Holds because the constructor accepts nothing but an RDSubreportObject.
  const auto& subreport = static_cast<const RDSubreportObject&>(*object_);
  if (auto command = settings_.MakeCommand(subreport)) commands.push_back(std::move(command));
  if (!isSameFormat(sample_.fontColour, before_.fontColour))
    commands.push_back(std::make_unique<ChangeFontColourCommand>(
        *subreport.GetReportDefinition()->GetDocument(), subreport, sample_.fontColour));
}

}  // namespace vr
