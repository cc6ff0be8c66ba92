/*
 * Answers a client's questions about the section being formatted. Each public method hands ask a
 * test without captures, which ask applies to the reader held for the current event.
 */
#include "automation/report/formatting_info.h"

#include "report/document/report_document.h"
#include "report/needs/automation.h"

namespace vr {

Result<bool> CMFormattingInfo::ask(bool (*question)(const DSRecordReader&)) const {
  if (!document()->IsPrintFormatting()) return E_ACCESSDENIED;
  const DSRecordReader* reader = document()->GetFaces().eventReader;
  // A missing reader gives false, not an error; only a report that is not being formatted answers
  // E_ACCESSDENIED.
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

}  // namespace vr
