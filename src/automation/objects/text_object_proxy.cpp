#include "automation/objects/text_object_proxy.h"

#include "automation/objects/line_spacing.h"
#include "platform/base/enum_value.h"
#include "report/commands/objects/object_fonts.h"
#include "report/definition/report_definition.h"

namespace vr {

// A run reads the text back when it begins, and needs its paragraphs then.
RDTextObject& RDTextObjectProxy::written() const {
  RDTextObject& text = object();
  if (!document()->IsPrintFormatting()) QMThrowError(text.ReadBackEdits());
  return text;
}

// What a handler of a format event sets is no change of the design. A host that hears of a change may delete
// the text: that ends the call.
void RDTextObjectProxy::tell(ChangeCode code) {
  if (isInFormatEvent()) return;
  RecordChange();
  ObjectFormatNotice notice(object(), object().HasConditionalFormulas());
  object().GetReportDefinition()->Changed(code, &notice);
  static_cast<void>(object());
}

Status RDTextObjectProxy::SetText(Editable, const std::string& text) {
  if (auto e = object().SetText(text)) return e;
  tell(ChangeTextFormat);
  return {};
}

void RDTextObjectProxy::SetTextColor(Editable, Color colour) {
  object().SetTextColour(colour);
  tell(ChangeTextFormat);
}

Status RDTextObjectProxy::applyFont(LogicalFont& font) {
  refuse(admits(Need::Editable));
  const auto change = [&] {
    object().SetTextFont(&font);
    tell(ChangeTextFormat);
    return ErrorCode(0);
  };
  return isInFormatEvent() ? change() : GrowWithFont(object(), font, change);
}

Status RDTextObjectProxy::SetHorAlignment(Editable, VRAlignment alignment) {
  if (!isKnownValue(alignment)) return QMSetError(error::invalidAlignment);
  object().SetHorAlignment(alignment == vrDefaultAlign ? vrLeftAlign : alignment);
  tell(ChangeTextFormat);
  return {};
}

void RDTextObjectProxy::SetSuppressIfDuplicated(Editable, bool on) {
  if (on == SuppressIfDuplicated()) return;
  object().SetSuppressIfDuplicated(on);
  tell(ChangeObjectFormat);
}

Status RDTextObjectProxy::SetMaxNumberOfLines(Editable, int32_t most) {
  if (most < 0) return E_INVALIDARG;
  object().SetMaxNumberOfLines(uint16_t(most));  // The interface takes no more than 16 bits.
  tell(ChangeObjectFormat);
  return {};
}

// ---- The paragraphs

// A larger font makes a text grow too (applyFont): what no longer fits would be cut off on pages.
Status RDTextObjectProxy::changeParagraphs(const std::function<ErrorCode()>& change) {
  return GrowWithLook(object(), [&]() -> ErrorCode {
    if (auto e = change()) return e;
    tell(ChangeObjectFormat);
    return 0;
  });
}

Status RDTextObjectProxy::SetCharacterSpacing(Ready, int32_t twips) {
  if (twips != limitedLength(twips)) return E_INVALIDARG;
  return changeParagraphs([&] { return object().SetCharacterSpacing(twips); });
}

Status RDTextObjectProxy::setIndent(Indent which, int32_t twips) {
  if (twips != limitedLength(twips)) return E_INVALIDARG;
  return changeParagraphs([&] {
    object().SetParagraphIndent(which, twips);
    return ErrorCode(0);
  });
}

VRLineSpacingType RDTextObjectProxy::LineSpacingType() const {
  int32_t stored = 0;
  VRLineSpacingType type{};
  written().GetLineSpacing(stored, type);
  return type;
}

double RDTextObjectProxy::LineSpacing() const {
  int32_t stored = 0;
  VRLineSpacingType type{};
  written().GetLineSpacing(stored, type);
  return shownLineSpacing(stored, type);
}

Status RDTextObjectProxy::SetLineSpacing(Ready, double spacing, VRLineSpacingType type) {
  const Result<int32_t> stored = storedLineSpacing(spacing, type);
  if (stored.status) return stored.status;
  return changeParagraphs([&] {
    object().SetLineSpacing(stored.value, type);
    return ErrorCode(0);
  });
}

}  // namespace vr
