// A text with embedded fields. Getters tell of its beginning, puts change all of it.
#pragma once
#include "automation/objects/report_object_proxy.h"
#include "report/definition/change.h"
#include "report/text/text_object.h"
#include "served/ITextObject.h"

namespace vr {

// Gives clients the content, font and paragraphs of a text object. Getters of what typing can
// change go through written(), which first reads back edits unless the report is being formatted
// for print. Puts change the object and then call tell(), which records the change and tells the
// report, but does neither in a format event. Paragraph puts take the way through
// changeParagraphs(), so that the text can grow with its new look.
class RDTextObjectProxy : public Faces<RDTextObjectProxy, ObjectProxyOf<RDTextObject>, ITextObject> {
 public:
  using Faces::Faces;

  std::string Text() const { return written().GetText(); }
  Status SetText(Editable, const std::string&);  // In a format event, the design keeps its embedded fields.
  Color TextColor() const { return written().GetTextColourAt(0); }
  void SetTextColor(Editable, Color);
  Result<ComPtr<IFontDisp>> Font() { return font_.Get(written().GetFontAt(0)); }
  Status SetFont(Editable, IFontDisp* font) { return font_.Put(font); }
  ConnectedFont* fontObject() override { return &font_; }

  VRAlignment HorAlignment() const { return VRAlignment(written().GetHorAlignment()); }
  // vrDefaultAlign is stored as vrLeftAlign, so that is what the object holds afterwards.
  Status SetHorAlignment(Editable, VRAlignment);
  bool SuppressIfDuplicated() const { return object().GetSuppressIfDuplicated(); }
  // Putting the value it already has returns early and records no change.
  void SetSuppressIfDuplicated(Editable, bool);
  int32_t MaxNumberOfLines() const { return object().GetMaxNumberOfLines(); }  // 0: no limit
  Status SetMaxNumberOfLines(Editable, int32_t);

  // ---- The paragraphs. Twips.
  int32_t CharacterSpacing() const { return written().GetCharacterSpacing(); }
  // A length out of range is refused, not cut down: limitedLength must give it back unchanged.
  Status SetCharacterSpacing(Ready, int32_t);
  double LineSpacing() const;
  VRLineSpacingType LineSpacingType() const;
  Status SetLineSpacing(Ready, double, VRLineSpacingType);
  int32_t FirstLineIndent() const { return written().GetIndentValue(Indent::FirstLine); }
  int32_t LeftIndent() const { return written().GetIndentValue(Indent::Left); }
  int32_t RightIndent() const { return written().GetIndentValue(Indent::Right); }
  Status SetFirstLineIndent(Ready, int32_t twips) { return setIndent(Indent::FirstLine, twips); }
  Status SetLeftIndent(Ready, int32_t twips) { return setIndent(Indent::Left, twips); }
  Status SetRightIndent(Ready, int32_t twips) { return setIndent(Indent::Right, twips); }

 private:
  RDTextObject& written() const;  // with what was typed up to now
  Status setIndent(Indent, int32_t);
  Status changeParagraphs(const std::function<ErrorCode()>& change);
  // Asks for Need::Editable itself, because the callback of font_ brings no Editable with it.
  Status applyFont(LogicalFont&);
  void tell(ChangeCode);
  // The callback holds the address of this proxy, so font_ must not be used with another one or
  // after this one is gone.
  ConnectedFont font_{*this, [this](LogicalFont& font) {
                        return applyFont(font);
                      }};
};

}  // namespace vr
