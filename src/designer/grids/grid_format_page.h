// The gallery: a page of experts on which the user chooses a style for a grid.
#pragma once
#include "designer/experts/wizard_page_dialog.h"
#include "designer/grids/grid_styles.h"
#include "dialogs/cross-tab.h"
#include "framework/choosers/file_preview.h"

namespace vr {

class RDReportDefinition;

// What the expert keeps of the choice in the gallery of styles.
struct GridStyleChoice {
  int style = 0;         // kCustomGridStyle for a grid that exists already, or was changed by hand
  bool applied = false;  // whether the expert has given the grid a style
};

// UpdateData(true) gives the grid the style that is selected, and keeps the choice. Where that would replace
// what the user has changed by hand, it asks first.
class VGridFmtPage : public VWizardPageDialog {
 public:
  VGridFmtPage(CWnd* expert, GridStyleChoice&);

  void SetReportFromObject(const RDReportDefinition*);  // whose fonts styles take; does nothing without one
  // Within the report expert a cross-tab gets its first style as soon as the page opens, and Escape does
  // nothing.
  void SetExpertMode(bool on) { expertMode_ = on; }
  void Apply() { UpdateData(true); }

 protected:
  virtual void ApplyStyle(int style, FontManager*) = 0;

  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void OnCancel() override;
  bool StartsWithStyle() const { return expertMode_ && !choice_.applied; }

 private:
  using enum gridFormatPage::Id;
  void applySelectedStyle();
  void showPreview();

  GridStyleChoice& choice_;
  FontManager* fonts_ = nullptr;
  bool expertMode_ = false;
  QMPreviewPicture preview_;
  int previewed_ = kCustomGridStyle;  // the style that the preview shows
};

class VCrossTabGridFmtPage : public VGridFmtPage {
 public:
  using VGridFmtPage::VGridFmtPage;
  void SetCrossTabDescription(VCrossTabDescription& grid) { grid_ = &grid; }  // before the page opens

 private:
  bool OnInitDialog() override;
  void ApplyStyle(int style, FontManager* fonts) override { applyGridStyle(style, fonts, *grid_); }

  VCrossTabDescription* grid_ = nullptr;
};

class VOLAPGridFmtPage : public VGridFmtPage {
 public:
  using VGridFmtPage::VGridFmtPage;
  void SetGridOptions(OLAPGridOptions& grid) { grid_ = &grid; }  // before the page opens

 private:
  void ApplyStyle(int style, FontManager* fonts) override { applyGridStyle(style, fonts, *grid_); }
  void OnCancel() override { VWizardPageDialog::OnCancel(); }  // Escape always ends the expert for cubes.

  OLAPGridOptions* grid_ = nullptr;
};

}  // namespace vr
