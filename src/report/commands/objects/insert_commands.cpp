/*
 * Makes the objects that the insert commands for pasted data, OLE items, lines, boxes and
 * subreports bring into a section. InsertObjectCommand::Do calls BuildObject with the section and
 * a copy of the rectangle. The object comes back unplaced, and the base then looks for its place,
 * grows the section and lets it enter. Sections are kept by index and looked up again when the
 * command is done. A paste has a second part to undo, the fields gathered in fields_, so it wraps
 * the Do, Undo and Redo of the base.
 */
#include "report/commands/objects/insert_commands.h"

#include "framework/draw/font_manager.h"
#include "report/bands/section.h"
#include "report/commands/objects/shown_in.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/special_fields.h"
#include "report/formats/border.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr int32_t kSubreportCaptionSize = 240;  // twips: 12 points
constexpr Color kOnDemandCaption{0xFF0000};     // blue

// Whether a pasted object shows the name of a group that this report lacks. It would print nothing, and later
// show the name of whatever group gets that number.
bool namesMissingGroup(RDReportObject& object) {
  FieldCollector shown;
  object.GetUsedFields(shown, kAllFields);
  return std::ranges::any_of(shown, [](const RDFieldDefinition* field) {
    const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(field);
    // A name of another kind of group passes, even if its group is not found. What counts is a
    // group of the report itself.
    return name && name->GetGroupKind() == GroupOwner::Report && !name->FindGroup();
  });
}

}  // namespace

// ---- From the clipboard, and objects of other programs

InsertObjectsCommand::InsertObjectsCommand(RDReportDocument& report, std::shared_ptr<const DataObject> data,
                                           const RDSection& section, const Rect& rect,
                                           std::optional<DrawingEndRequest> end)
    : InsertObjectCommand(report, textId::insertObject, section, rect),
      data_(std::move(data)),
      endSection_(end ? GetSectionIndex(&end->section) : kNotFound),
      end_(end ? end->point : Point{}) {}

// BuildObject gathers the fields in the middle of the base's Do, and a later step, such as growing
// the section, can still fail. The fields must then leave the report again, or a failed paste
// would leave them behind.
ErrorCode InsertObjectsCommand::Do() {
  const ErrorCode failure = InsertObjectCommand::Do();
  return failure ? recoverFrom(failure, document, [this] { return fields_.takeOut(GetReportDefinition()); })
                 : 0;
}

// The object goes before the fields that it shows. If it cannot be taken out, the fields stay with
// it.
ErrorCode InsertObjectsCommand::Undo() {
  if (auto e = InsertObjectCommand::Undo()) return e;
  return fields_.takeOut(GetReportDefinition());
}

// The reverse order of Undo: the fields must be back before the object that shows them. If the
// object then fails to return, they are taken out again.
ErrorCode InsertObjectsCommand::Redo() {
  if (auto e = fields_.putBack(GetReportDefinition())) return e;
  const ErrorCode failure = InsertObjectCommand::Redo();
  return failure ? recoverFrom(failure, document, [this] { return fields_.takeOut(GetReportDefinition()); })
                 : 0;
}

ErrorCode InsertObjectsCommand::BuildObject(RDSection& section, Rect& rect,
                                            std::unique_ptr<RDReportObject>& object) {
  if (!data_) return QMSetError(error::notSupported);
  // The member is emptied before anything can fail, so a second Do answers notSupported. Redo of
  // the base repeats the recorded steps and does not come here. The local pointer keeps the data
  // alive until this method returns.
  const std::shared_ptr<const DataObject> data = std::exchange(data_, nullptr);
  const auto read = [&] {
    return RDReportObject::CreateFromDataObject(*data, &section, object);
  };
  // The read is handed to gather instead of being called here, and Undo and Redo later work on the
  // same fields_. A read that succeeds without an object passes the tests below, and the base
  // answers notSupported for it.
  if (auto e = fields_.gather(GetReportDefinition(), *data, read)) return e;
  // These tests need the finished object, so the fields are gathered by now. An error here reaches
  // Do, which takes them out again.
  if (object && namesMissingGroup(*object)) return QMSetError(error::groupNotFound);
  if (object && !isShownIn(section, *object)) return QMSetError(error::invalidSection);
  // The object may have been copied in another region, and a group's name may be of another type here.
  if (object && (object->IsFieldObject() || object->IsTextObject() || object->IsGridObject())) {
    const RDReportDefinition::BusyScope untilPlaced(GetReportDefinition());  // Nobody is told of it yet.
    object->OnDefaultFormatsChanged();
  }
  if (auto* drawing = dynamic_cast<RDDrawingObject*>(object.get())) {
    // Without a section to end in, the drawing ends in the section where it begins, at the
    // rectangle's bottom right corner. A rectangle from (100, 50) to (400, 50) gives a level line
    // that ends at (400, 50).
    RDSection* end = GetSectionAt(endSection_);
    drawing->SetEndSection(end ? end : &section);
    drawing->endPoint = end ? end_ : Point{rect.right, rect.bottom};
  }
  return 0;
}

InsertObjectFromDataCommand::InsertObjectFromDataCommand(RDReportDocument& report, OwnedOleItem item,
                                                         const RDSection& section, const Rect& rect)
    : InsertObjectCommand(report, textId::insertObject, section, rect), item_(std::move(item)) {}

ErrorCode InsertObjectFromDataCommand::BuildObject(RDSection& section, Rect&,
                                                   std::unique_ptr<RDReportObject>& object) {
  // The item is moved into its object below, so this command can build just once. Redo puts back
  // the object that Undo kept and needs no item.
  if (!item_) return QMSetError(error::notSupported);
  object = std::make_unique<RDOleObject>(&section, std::move(item_));
  return 0;
}

// ---- Lines and boxes

InsertDrawingCommand::InsertDrawingCommand(RDReportDocument& report, int32_t nameId, const RDSection& section,
                                           const Rect& rect, const DrawingEndRequest& end)
    : InsertObjectCommand(report, nameId, section, rect),
      endSection_(GetSectionIndex(&end.section)),
      end_(end.point) {}

ErrorCode InsertDrawingCommand::BuildObject(RDSection& section, Rect& rect,
                                            std::unique_ptr<RDReportObject>& object) {
  // The index is resolved now, and a section that is not there fails the command. The rectangle
  // gives just the starting corner, and its width and height play no part in the span. The base
  // reads the end back from the object and may shift it when it plans the placement.
  RDSection* end = GetSectionAt(endSection_);
  if (!end) return QMSetError(error::notSupported);
  object = build({&section, rect.topLeft(), end, end_});
  return 0;
}

InsertLineCommand::InsertLineCommand(RDReportDocument& report, const RDSection& section, const Rect& rect,
                                     const DrawingEndRequest& end)
    : InsertDrawingCommand(report, textId::insertLine, section, rect, end) {}

std::unique_ptr<RDReportObject> InsertLineCommand::build(const DrawingSpan& span) {
  return std::make_unique<RDLineObject>(span, DrawingPen{});
}

InsertBoxCommand::InsertBoxCommand(RDReportDocument& report, const RDSection& section, const Rect& rect,
                                   const DrawingEndRequest& end)
    : InsertDrawingCommand(report, textId::insertBox, section, rect, end) {}

std::unique_ptr<RDReportObject> InsertBoxCommand::build(const DrawingSpan& span) {
  return std::make_unique<RDBoxObject>(span, DrawingPen{}, kNoColour);
}

// ---- Subreports

InsertSubreportCommand::InsertSubreportCommand(RDReportDocument& report, const RDSection& section,
                                               const Rect& rect, const RDReportDocument& subreport,
                                               FontKey caption, Shown shown)
    : InsertObjectCommand(report, textId::insertSubreport, section, rect),
      subreport_(subreport.GetSubdocumentNumber()),
      caption_(std::move(caption)),
      onDemand_(shown == Shown::OnDemand) {
  // Replaces whatever size the caller's font has. Its other traits stay, but for the underline of
  // a caption on demand.
  caption_.size = kSubreportCaptionSize;
  if (onDemand_) caption_.underline = true;
}

ErrorCode InsertSubreportCommand::BuildObject(RDSection& section, Rect& rect,
                                              std::unique_ptr<RDReportObject>& result) {
  LogicalFont* font = GetReportDefinition().GetFontManager()->GetFont(caption_);
  if (!font) return QMSetError(error::subreportNotBuilt, QMSetError(error::memoryFull));
  auto object =
      std::make_unique<RDSubreportObject>(&section, font, onDemand_ ? kOnDemandCaption : Color{}, subreport_);
  object->SetOnDemand(onDemand_);
  object->SetPromptingVarLinks(std::make_unique<RDSubreportPromptingVarLinkObject>());
  // A subreport in place gets a single line around it, while one on demand keeps the border it was
  // made with. The border is edited in a copy and set back. This must come before the rectangle is
  // worked out, which is measured from the border.
  if (!onDemand_) {
    RDAdornmentType border = *object->GetAdornment();
    border.edit().SetLineStyles(vrLSSingleLine);
    if (auto e = object->SetAdornment(border)) return QMSetError(error::subreportNotBuilt, e);
  }

  // The border begins where the subreport was asked for, and ends within the section.
  const Rect outer = (*object->GetAdornment())->GetOuterRect(rect);
  // Moves the content by the border's reach to the left and above. If the content is asked for at
  // 100 and its border would begin at 80, the content moves by 20 to 120, and the border begins at
  // 100.
  rect = rect.moved(rect.topLeft() - outer.topLeft());
  // Measured again, since the move has shifted the right edge. In a section 1000 wide, a border
  // that ends at 1060 takes 60 off the content's width. The width stops at 0 and does not turn
  // negative. The height is left alone, because the base can grow the section downwards.
  const int32_t beyond = (*object->GetAdornment())->GetOuterRect(rect).right - section.GetWidth();
  if (beyond > 0) rect.right = std::max(rect.right - beyond, rect.left);
  result = std::move(object);
  return 0;
}

}  // namespace vr
