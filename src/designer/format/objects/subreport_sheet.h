// The Format Editor for a subreport: whether it opens on demand, under which captions, and in which font.
#pragma once
#include <array>

#include "designer/format/object_sheet.h"
#include "designer/format/text/font_pages.h"
#include "dialogs/subreport-format.h"

namespace vr {

class RDSubreportObject;

// What of a subreport the page "Subreport" edits. The formulas, which give its captions, are duplicates.
class SubreportSettings {
 public:
  enum class Caption : uint8_t { OnDemand, PreviewTab };

  explicit SubreportSettings(const RDSubreportObject&);
  std::unique_ptr<QMCommand> MakeCommand(const RDSubreportObject&) const;  // null if nothing differs

  RDFormulaFieldDefinition* GetFormula(Caption one) const { return captions_[size_t(one)].get(); }
  void SetFormula(Caption one, RDFormulaFieldDefinition* formula) { captions_[size_t(one)].Set(formula); }

  bool onDemand, isImported, importsOnlyOnRequest;

 private:
  std::array<FormulaReference, 2> captions_;
};

class VSubreportFormatPage : public VFormatPage {
 public:
  VSubreportFormatPage(SubreportSettings& settings, FontManager& fonts)
      : VFormatPage(kTemplate), settings_(settings), fonts_(fonts) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  using enum subreportFormatPage::Id;
  void OnRowChanged(uint16_t control) override;
  void UpdateControls() override;

  SubreportSettings& settings_;
  FontManager& fonts_;
};

class VSubreportPropertySheet : public VObjectPropertySheet {
 public:
  VSubreportPropertySheet(CWnd* parent, RDSubreportObject&, FormatTab start = FormatTab::Common);

  void CollectChanges(FormatCommands&) const override;

 private:
  SubreportSettings settings_;
  VSubreportFormatPage subreport_;
  VObjectFontPage font_;
};

}  // namespace vr
