#include "automation/report/formatting_info.h"

#include "platform/com/variant.h"
#include "report/bands/section.h"
#include "report/document/report_document.h"
#include "report/needs/automation.h"

namespace vr {

Result<bool> CMFormattingInfo::ask(bool (*question)(const DSRecordReader&)) const {
  if (!document()->IsPrintFormatting()) return E_ACCESSDENIED;
  const DSRecordReader* reader = document()->GetFaces().eventReader;
  return reader && question(*reader);
}

Result<bool> CMFormattingInfo::IsRepeatedGroupHeader() const {
  return ask([](const DSRecordReader& reader) { return reader.inRepeatedGroupHeader; });
}
Result<bool> CMFormattingInfo::IsStartOfGroup() const {
  return ask([](const DSRecordReader& reader) { return reader.StartsGroup(); });
}
Result<bool> CMFormattingInfo::IsEndOfGroup() const {
  return ask([](const DSRecordReader& reader) { return reader.EndsGroup(); });
}

void fireSectionFormatEvent(RDSection& section, DSRecordReader* reader) {
  constexpr int32_t kFormat = 1;
  auto* source = dynamic_cast<FormatEventSource*>(section.GetExistingProxy());
  auto* report = dynamic_cast<RDReportDocument*>(section.GetDocument());
  if (!source || !report || !source->formatEvents().hasSinks()) return;
  const RDSection::FormatEventScope changes(section);
  const ReportFaces::EventScope handled(report->GetFaces(), reader);
  VARIANT argument{};
  argument.vt = VT_DISPATCH;
  const Kept<CMFormattingInfo> info = makeKept<CMFormattingInfo>(*report);
  const ComPtr<IDispatch> held(info->GetIDispatch(false));
  argument.pdispVal = held.get();
  source->formatEvents().fire(kFormat, {&argument, 1});
}

}  // namespace vr
