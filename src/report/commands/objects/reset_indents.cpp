/*
 * Reads and writes the indents of one object, either in the string format of its field or in the
 * paragraphs of its text. Both directions use the same list, one entry for a field and one per
 * paragraph in order for a text, so set can take back what get collected. Other objects give an
 * empty list and stay unchanged.
 */
#include "report/commands/objects/reset_indents.h"

#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// The format of a field's text or of a paragraph.
template <class Format>
void apply(const Indents& indents, Format& format) {
  format.firstLineIndent = indents.firstLine;
  format.leftIndent = indents.left;
  format.rightIndent = indents.right;
}

// Answers null if the field's values have no indents.
const RDStringFieldFormat* indentedText(const RDReportObject& object) {
  const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
  const FieldType type = field ? field->GetValueType() : FieldType::Unknown;
  return type == FieldType::String || type == FieldType::PersistentMemo ? &object.GetFieldFormat()->string
                                                                        : nullptr;
}

}  // namespace

// A program may have given it indents without room for them. Those stay while it does not get narrower.
bool ResetIndentsCommand::IsNeededFor(const RDReportObject& object, Size newSize) {
  if (!object.IsFieldObject() && !object.IsTextObject()) return false;
  Size least;
  object.AdjustMinimumSize(least);
  const Size now = object.GetSize();
  // The limit is the smaller of the present and the least size. With a least width of 1200 and a
  // present width of 1000, a new width of 1000 needs no reset but 900 does; from a present width
  // of 2000, the limit is 1200.
  return newSize.cx < std::min(now.cx, least.cx) || newSize.cy < std::min(now.cy, least.cy);
}

ErrorCode ResetIndentsCommand::get(std::vector<Indents>& indents) const {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  indents.clear();
  if (const RDStringFieldFormat* format = indentedText(*object))
    indents.push_back({(*format)->firstLineIndent, (*format)->leftIndent, (*format)->rightIndent});
  auto* text = dynamic_cast<RDTextObject*>(object);
  if (!text) return 0;
  if (auto e = text->ReadBackEdits()) return e;
  for (auto& paragraph : text->GetParagraphs()) {
    const ParagraphFormat& format = paragraph->GetFormat();
    indents.push_back({format.firstLineIndent, format.leftIndent, format.rightIndent});
  }
  return 0;
}

ErrorCode ResetIndentsCommand::set(const std::vector<Indents>& indents) {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  if (indentedText(*object)) {
    // The edit goes into a copy, so the object's format changes only through SetFieldFormat, whose
    // error is passed on.
    RDFieldFormat format = *object->GetFieldFormat();
    apply(indents[0], format.string.edit());
    return static_cast<RDFieldObject*>(object)->SetFieldFormat(format);
  }
  auto* text = dynamic_cast<RDTextObject*>(object);
  if (!text) return 0;
  if (auto e = text->ReadBackEdits()) return e;
  // The index stops at the last entry: one entry serves three paragraphs as 0, 0, 0. The list must
  // not be empty here, since size() - 1 would wrap around.
  for (int32_t i = 0; i < text->GetParagraphs().GetSize(); ++i)
    apply(indents[std::min<size_t>(i, indents.size() - 1)], text->GetParagraphs()[i]->EditFormat());
  if (auto e = text->OnParagraphsChanged()) return e;
  TellObjectChanged(*text, ChangeTextFormat);
  return 0;
}

}  // namespace vr
