#include "report/commands/text/text_room.h"

#include <algorithm>

#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/guideline.h"
#include "report/objects/object_format.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// What hosts hear of the command with that name. Inserting a field also moves the selection. A look that
// changes while nobody edits the text comes without a name.
std::optional<ChangeCode> noticeOf(int32_t nameId) {
  switch (nameId) {
    case textId::editText: return ChangeTextEdited;
    case textId::insertFieldInText: return ChangeTextSelection;
    case QMCommand::kNoName:
    case textId::changeFont:
    case textId::changeFormat: return ChangeTextFormat;
  }
  return {};
}

uint16_t rotationOf(const RDTextObject& text) {
  return (*text.GetObjectFormat())->rotation;
}

// What its lines take when they are broken at the width.
Size measure(RDTextObject& text, int32_t width) {
  text.BreakAllParagraphs({width});
  Size size{0, text.GetLinesHeight(nullptr, false, {})};  // All lines, also those beyond the maximum number.
  for (auto& paragraph : text.GetParagraphs()) {
    size.cx = std::max(size.cx,
                       toTwips(int64_t(paragraph->GetMaxLineWidth()) + paragraph->GetFormat().rightIndent));
    paragraph->DiscardLines();  // The design view makes its own.
  }
  return size;
}

bool showsOneLine(RDTextObject& text) {
  const RDParagraphArray& paragraphs = text.GetParagraphs();
  if (paragraphs.GetSize() != 1) return false;
  text.BreakAllParagraphs({text.GetTextRoom().cx, text.GetTextRoom().cy, text.MayGrow()});
  const LineList* lines = paragraphs[0]->GetLines();
  return paragraphs[0]->GetLineCount() == 1 && (lines->finished || lines->clipped);
}

// Makes the rectangle longer in the direction of the lines: by the missing length, as far as there is room.
// Answers by how much.
int32_t lengthen(const RDTextObject& text, Rect& rect, int32_t missing) {
  if (isTurned(rotationOf(text))) {
    // It gets longer downwards, where the section makes room for it, as for more lines of an upright text.
    // Only its length is limited, to that of the longest upright one.
    missing = std::clamp(text.GetSection()->GetWidth() - rect.height(), 0, missing);
    rect.bottom += missing;
    return missing;
  }
  const int32_t alignment = text.GetHorAlignment(), width = rect.width();
  const int32_t before = alignment == vrRightAlign       ? missing
                         : alignment == vrHorCenterAlign ? missing / 2
                                                         : 0;
  const RoomBeside room(text);
  rect.left -= std::clamp(rect.left - room.left, 0, before);
  rect.right += std::clamp(room.right - rect.right, 0, missing - (rect.width() - width));
  return rect.width() - width;
}

}  // namespace

ErrorCode ReadTextBack(RDTextObject& text) {
  const bool canWait =
      text.IsInEditHighlight() && text.GetEngineDocument()->GetFieldElements() == text.GetFieldElements();
  return canWait ? 0 : text.SyncParagraphsFromEngine();
}

// ---- The room

std::unique_ptr<QMCommand> ResizeOnGuideline(RDReportDocument& report, const RDReportObject& object,
                                             const Rect& rect, uint16_t noticeTag) {
  MoveResizeRequest request{.rect = rect, .notice = {.tag = noticeTag}};
  if (const RDGuideline* guideline = object.FindGuidelineConnection()) {
    request.arrange = !object.GetSection()->GetSectionOptions()->freeFormPlacement;
    request.newBaseline = object.GetBaselineOrHeight();
    // One edit may resize the text several times, so only the guideline tells where its baseline was.
    request.oldBaseline = guideline->GetPosition() - object.GetPosition().y;
  }
  const bool leavesGuideline = request.arrange && request.newBaseline != request.oldBaseline;
  if (rect == object.GetContentRect() && !leavesGuideline) return nullptr;
  return std::make_unique<MoveResizeCommand>(report, object, request);
}

std::unique_ptr<QMCommand> ResizeForText(RDReportDocument& report, const RDTextObject& text, Size size,
                                         uint16_t noticeTag) {
  const Rect rect = Rect{0, 0, size.cx, size.cy}.moved(text.GetPosition());
  return ResizeOnGuideline(report, text, rect, noticeTag);
}

TextExtent::TextExtent(RDTextObject& text)
    : isOnOneLine(showsOneLine(text)),
      width(measure(text, INT32_MAX).cx),
      height(measure(text, text.GetTextRoom().cx).cy) {}

std::unique_ptr<QMCommand> GrowWithText(RDReportDocument& report, RDTextObject& text,
                                        const TextExtent& before) {
  Rect rect = text.GetContentRect();
  Size room = text.GetTextRoom();
  const int32_t width = measure(text, INT32_MAX).cx;
  if (before.isOnOneLine && width > std::max(before.width, room.cx))
    room.cx += lengthen(text, rect, width - room.cx);
  const int32_t height = measure(text, room.cx).cy;
  if (height > std::max(before.height, room.cy))
    (isTurned(rotationOf(text)) ? rect.right : rect.bottom) += height - room.cy;
  return ResizeOnGuideline(report, text, rect);
}

Size SizeForLines(RDTextObject& text) {
  Size size = text.GetSize();
  const int32_t missing = text.MeasureText() - text.GetTextRoom().cy;
  if (missing > 0) (isTurned(rotationOf(text)) ? size.cx : size.cy) += missing;
  return size;
}

// ---- What the report hears

void TellTextEdited(RDReportDefinition& report, RDTextObject& text, int32_t nameId) {
  ReportObjectNotice notice(text);
  if (const auto code = noticeOf(nameId))
    report.Changed(*code, &notice);
  else
    report.MarkModified();
}

}  // namespace vr
