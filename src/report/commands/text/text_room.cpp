#include "report/commands/text/text_room.h"

#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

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

}  // namespace

ErrorCode ReadTextBack(RDTextObject& text) {
  const bool canWait =
      text.IsInEditHighlight() && text.GetEngineDocument()->GetFieldElements() == text.GetFieldElements();
  return canWait ? 0 : text.SyncParagraphsFromEngine();
}

std::unique_ptr<QMCommand> ResizeForText(RDReportDocument& report, const RDTextObject& text, Size size,
                                         int32_t oldBaseline, uint16_t noticeTag) {
  if (size == text.GetSize()) return nullptr;
  MoveResizeRequest request{.rect = Rect{0, 0, size.cx, size.cy}.moved(text.GetPosition()),
                            .notice = {.flags = 1, .tag = noticeTag},
                            .oldBaseline = oldBaseline};
  if (text.FindGuidelineConnection()) {
    request.arrange = !text.GetSection()->GetSectionOptions()->freeFormPlacement;
    request.newBaseline = text.GetBaselineOrHeight();
  }
  return std::make_unique<MoveResizeCommand>(report, text, request);
}

void TellTextEdited(RDReportDefinition& report, RDTextObject& text, int32_t nameId) {
  ReportObjectNotice notice(text);
  if (const auto code = noticeOf(nameId))
    report.Changed(*code, &notice);
  else
    report.MarkModified();
}

}  // namespace vr
