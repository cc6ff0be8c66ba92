// The Format Editor's page for a number, a date or a time: a list of ready-made styles, and a button that
// opens the sheet "Custom Styles" for everything else.
#pragma once
#include "designer/format/format_page.h"
#include "designer/format/values/format_styles.h"
#include "dialogs/date-time-format.h"

namespace vr {

class VFormatStylePage : public VFormatPage {
 public:
  using VFormatPage::VFormatPage;
  void Init(FormatSample&, const FormulaOwner&) override;
  std::string GetCaption() const override;  // the name of the value's type
  bool OnApply() override;

 protected:
  virtual std::vector<ValueStyle> MakeStyles() const = 0;  // for the type of the sample's value
  virtual void Customize() = 0;                            // Runs the sheet.

  // An override calls its base.
  intptr_t OnMessage(const Msg&) override;
  void DoDataExchange(CDataExchange&) override;

 private:
  StyledParts parts() const { return {sample().valueType}; }
  bool hasFormulas() const { return parts().HasFormulas(*sample().field); }
  void showStyle();
  void chooseStyle(int row);
  void editStyle();

  std::vector<ValueStyle> styles_;
  RDFieldFormat custom_;  // The last format that was none of the styles. Its row stands behind theirs.
  bool dropsFormulas_ = false;
};

class VDateTimeFieldFormatStylePage : public VFormatStylePage {
 public:
  VDateTimeFieldFormatStylePage() : VFormatStylePage(dateTimeStylePage::kTemplate) {}

 private:
  std::vector<ValueStyle> MakeStyles() const override;
  void Customize() override;
};

}  // namespace vr
