/*
 * Makes the text objects that InsertObjectCommand places: an empty one to type into, one with a
 * given text, or one around an editor's document. BuildObject leaves the rectangle as it was asked
 * for. If that is empty, the base takes the object's natural size, so the text and its font must
 * be set before the object is handed over.
 */
#include "report/commands/objects/insert_text.h"

#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {

InsertTextObjectCommand::InsertTextObjectCommand(RDReportDocument& report, const RDSection& section,
                                                 const Rect& rect, std::string text)
    : InsertObjectCommand(report, textId::insertTextObject, section, rect), text_(std::move(text)) {}

InsertTextObjectCommand::InsertTextObjectCommand(RDReportDocument& report, const RDSection& section,
                                                 const Rect& rect, std::string heading, VRAlignment alignment)
    : InsertTextObjectCommand(report, section, rect, std::move(heading)) {
  // That an alignment is present is what marks the text as a heading. BuildObject chooses the font
  // by it, not just the alignment. With an empty heading it has no effect, since that branch does
  // not look at it.
  headingAlignment_ = alignment;
}

ErrorCode InsertTextObjectCommand::BuildObject(RDSection& section, Rect&,
                                               std::unique_ptr<RDReportObject>& result) {
  std::unique_ptr<RDTextObject> object;
  if (text_.empty()) {
    if (auto e = RDTextObject::CreateForSection(object, &section)) return e;
  } else {
    // A text that is given stands beside fields, as the caption of a total does, and has their font. One that
    // is typed later has the font for texts.
    const NewObjectFontSlot slot =
        headingAlignment_ ? NewObjectFontSlot::FieldHeading : NewObjectFontSlot::Field;
    LogicalFont* font = GetNewObjectFont(*GetReportDefinition().GetFontManager(), slot);
    if (!font) return QMSetError(error::memoryFull);
    object = RDTextObject::CreateWithText(&section, text_, font);
    if (headingAlignment_) object->SetHorAlignment(*headingAlignment_);
  }
  result = std::move(object);
  return 0;
}

InsertTextObjectFromDataCommand::InsertTextObjectFromDataCommand(RDReportDocument& report,
                                                                 Ref<RDRichTextDocument> text,
                                                                 const RDSection& section, const Rect& rect)
    : InsertObjectCommand(report, textId::insertObject, section, rect), text_(std::move(text)) {}

ErrorCode InsertTextObjectFromDataCommand::BuildObject(RDSection& section, Rect&,
                                                       std::unique_ptr<RDReportObject>& result) {
  // The document is attached before its field elements are linked and its paragraphs are read into
  // the object. The command keeps its own reference, so text_ may be used after it was handed
  // over.
  auto object = std::make_unique<RDTextObject>(&section);
  object->SetEngineDocument(text_);
  object->SetCanGrow(true);
  // The elements are linked to the object's address. Moving the unique_ptr into the result later
  // does not change that address.
  RDTextObject::LinkFieldElements(*text_, object.get());
  // Set before the paragraphs are synchronised, so that the document already measures with this
  // object's context.
  text_->UseMeasuringContext(object->GetPaigeManager());
  if (auto e = object->SyncParagraphsFromEngine()) return e;
  result = std::move(object);
  return 0;
}

}  // namespace vr
