/*
 * Turns progress calls into texts for the status bar or for a progress dialog. The listeners
 * overload or redirect each event to a small show method, which does nothing when there is no
 * place to write to.
 */
#include "report/saved/read_progress.h"

#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "platform/window/status_bar.h"
#include "text_ids.h"

namespace vr {

using Line = ProgressDialog::Line;

// Prefixes are added from the inside out. With the report name "Sales" and the second prefix
// "Copy", the result is "Copy  Sales: " and then the message. A message that cannot be formatted
// counts as empty text.
void StatusProgressListener::show(uint32_t textId, uint32_t page) const {
  if (!statusBar || suppressed) return;
  std::string text = QMFormatMessage(textId, page).value_or("");
  if (withReportName_) text = reportName + ": " + text;
  if (!secondPrefix.empty()) text = secondPrefix + "  " + text;
  statusBar->SetPaneText(0, text);
}
void StatusProgressListener::OnGeneratingPage(uint32_t page) {
  show(textId::generatingPage, page);
}
void StatusProgressListener::OnFormattingPage(uint32_t page) {
  show(textId::formattingPage, page);
}

void PrintProgressListener::show(Line line, uint32_t textId, uint32_t number) const {
  if (dialog_) dialog_->SetLine(line, QMFormatMessage(textId, number).value_or(""));
}
void PrintProgressListener::OnGeneratingPage(uint32_t page) {
  show(Line::Status, textId::generatingPage, page);
}
void PrintProgressListener::OnFormattingPage(uint32_t page) {
  show(Line::Status, textId::formattingPage, page);
}
void PrintProgressListener::OnPrintingPage(uint32_t page) {
  show(Line::Status, textId::printingPage, page);
}
void PrintProgressListener::OnPrintingCopy(uint32_t toGo) {
  show(Line::Copy, textId::printingCopy, toGo);
}

void ExportProgressListener::show(Line line, uint32_t value) const {
  if (dialog_) dialog_->SetLine(line, std::to_string(value));
}
// An export gives the number of the current record, which counts from 0.
void ExportProgressListener::OnRecordProgress(uint32_t read, uint32_t total) {
  // Adding 1 makes the last record reach 100: record 49 of 200 shows 25. The product is taken in
  // 64 bits so that it cannot overflow, and a total of 0 shows nothing.
  if (total) ShowPercent(uint16_t(std::min<uint64_t>((uint64_t(read) + 1) * 100 / total, 100)));
}

bool askToUseDataReadSoFar() {
  return QMMessageBoxIds(textId::useDataReadSoFar, textId::askUseDataReadSoFar, MB_YESNO | MB_ICONQUESTION) ==
         IDYES;
}

}  // namespace vr
