// The page "Paragraph Formatting": indents, line spacing, and how the text of a field is to be read.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/format-pages.h"

namespace vr {

class VParagraphFormatPage : public VFormatPage {
 public:
  // The width is the room for a line, in twips. None: there is no object, and neither indents nor spacing can
  // be changed.
  explicit VParagraphFormatPage(std::optional<int32_t> lineWidth)
      : VFormatPage(kTemplate), lineWidth_(lineWidth) {}
  void ShowAlignment() { showsAlignment_ = true; }  // Call it before the page opens.
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  using enum paragraphFormatPage::Id;
  bool OnInitDialog() override { return FormatRowsPage::OnInitDialog(); }  // The page shows no sample.
  intptr_t OnMessage(const Msg&) override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void exchangeIndents(CDataExchange&, ParagraphFormat&) const;
  void checkIndents(CDataExchange&, const ParagraphFormat&) const;

  const std::optional<int32_t> lineWidth_;
  bool showsAlignment_ = false;
};

int32_t LineWidthOf(const RDReportObject&);  // in twips; the height of an object that is turned

}  // namespace vr
