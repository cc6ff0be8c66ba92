// The page "Hyperlink": where a click on an object leads. That is a text, or what a formula answers.
#pragma once
#include "designer/format/format_page.h"

namespace vr {

class RDReportDocument;

enum class HyperlinkKind : uint8_t { Web, Mail, File, Report, FieldValue, None };

class VHyperlinkPage : public VFormatPage {
 public:
  // With Report the page does nothing but ask for a report file.
  explicit VHyperlinkPage(HyperlinkKind preset = HyperlinkKind::None);
  void Init(FormatSample&, const FormulaOwner&) override;
  const std::string& GetHyperlinkText() const { return now_.text; }

 protected:
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool OnApply() override;

 private:
  struct Choice {
    HyperlinkKind kind = HyperlinkKind::None;
    std::string text;
    bool isMailAddress = false;  // of a field's value
    bool operator==(const Choice&) const = default;
  };
  Choice storedChoice() const;
  std::string fieldReference() const;  // empty without a field
  std::string formulaText() const;     // empty without a formula
  void choose(HyperlinkKind);
  void browse();
  ErrorCode linkToFieldValue();
  RDReportObjectFormat& format() const { return sample().object; }

  Choice before_, now_;
  std::string replacedFormula_;  // that was there when the text was last changed, or else when the page opened
  bool offersFieldValue_ = false;  // The value of a text field in the database can be the hyperlink.
};

// Whether the formula answers the shown field's value, as "Current field value" makes it.
bool LinksToFieldValue(const RDFormulaFieldDefinition&, const RDFieldDefinition* shown);
// The same for another object, which links to its own value. An object that has none keeps its hyperlink.
void LinkToOwnValue(const RDReportObject&, const RDFormulaFieldDefinition&, RDReportObjectFormat&);

// Asks for a report file that becomes a subreport.
class VHyperlinkSheet : public QMPropertySheet {
 public:
  VHyperlinkSheet(uint16_t caption, RDReportDocument&, CWnd* parent);
  const std::string& GetReportFile() const { return page_.GetHyperlinkText(); }  // empty: none was chosen

 private:
  FormatSample sample_;
  VHyperlinkPage page_{HyperlinkKind::Report};
};

}  // namespace vr
