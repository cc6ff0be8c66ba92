// The font and the colour of a text. Formulas may replace the colour and each part of the font.
//
//   257 { 256 { colour } six formulas }   the font   258
#pragma once
#include "report/formats/format.h"
#include "report/formats/highlighting.h"
#include "values/object_look.h"

namespace vr {

enum class FontAttribute : uint8_t { Colour, Size, Strikeout, Underline, Style, Face };

// A copy shares the values, and has duplicates of the formulas but for highlighting.
class RDFontColour : public RDFormatOptionsBase {
 public:
  explicit RDFontColour(LogicalFont* = nullptr, Color = {});

  const std::shared_ptr<const RDFontColourInstance>& values() const { return values_; }
  const RDFontColourInstance* operator->() const { return values_.get(); }
  LogicalFont* GetFont() const { return values_->font; }
  Color GetColour() const { return values_->colour; }
  void SetFont(LogicalFont*);
  void SetColour(Color);

  RDFormulaFieldDefinition* GetFormula(FontAttribute a) const {
    return formula(uint8_t(a), Pass::Conditional);
  }
  bool HasFormula(FontAttribute a) const { return hasText(GetFormula(a)); }
  void SetFormula(FontAttribute a, RDFormulaFieldDefinition* f) {
    setFormula(uint8_t(a), Pass::Conditional, f);
  }
  RDFormulaFieldDefinition* GetHighlightFormula() const {
    return formula(uint8_t(FontAttribute::Colour), Pass::Highlight);
  }
  ErrorCode BuildHighlightFormula(RDFieldManager&, std::span<const HighlightRule>, RDFieldDefinition* shown);

  ErrorCode Evaluate(const FormulaContext&, std::shared_ptr<const RDFontColourInstance>& result) const;
  ErrorCode EvaluateHighlight(const FormulaContext&, Color&) const;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  static ErrorCode LoadTSLV(QMTSLVStream&, std::unique_ptr<RDFontColour>&);
  ErrorCode SerializeEx(QMArchive&) override;
  // Reads font and colour as an archived object.
  static ErrorCode ReadFromArchive(QMArchive&, std::unique_ptr<RDFontColour>&);
  ErrorCode WriteArchive(QMArchive&) const;
  ErrorCode ReadArchive(QMArchive&, RDReportDefinition&);

 protected:
  ErrorCode readArchivedValues(QMArchive&);

 private:
  void setValues(RDFontColourInstance);

  std::shared_ptr<const RDFontColourInstance> values_;
};

}  // namespace vr
