// What people are told of an error chain.
#include "framework/app/message.h"
#include "framework/base/error.h"
#include "platform/res/resource.h"
#include "platform/window/message_box.h"

namespace vr {

static const QMErrorInfo& rootOf(const QMErrorInfo& outermost) {
  const QMErrorInfo* record = &outermost;
  while (record->cause()) record = record->cause().get();
  return *record;
}

ErrorCode QMErrorInfo::GetRootCode() const {
  return rootOf(*this).code_;
}

std::string QMErrorInfo::GetMessage() const {
  std::string format = resourceText(code_.value);
  // A record has one text. A message that takes several is told whole by the cause that goes with it.
  if (cause_ && format.find("%2") != format.npos) return {};
  const bool isOfFile = code_.value > error::fileError.value && code_.value <= error::endOfFile.value;
  if (isOfFile && !text_.empty()) return text_ + ": " + format;  // "orders.pdf: Disk full."
  return QMFormatPercentArgs(format, {text_}).value_or(format);  // some texts have percent signs of their own
}

std::string QMErrorInfo::GetRootMessage() const {
  return rootOf(*this).GetMessage();
}

ErrorCode QMErrorInfo::GetDescribedMessage(std::string& message) const {
  const QMErrorInfo* described = this;
  for (const QMErrorInfo* record = this; record; record = record->cause_.get())
    if (!resources().textView(record->code_.value).value_or("").empty()) described = record;
  message = described->GetMessage();
  return described->code_;
}

void QMErrorInfo::Show(CWnd* parent) const {
  if (code_ == error::memoryFull) {
    QMShowLowMemoryMessage();
    return;
  }
  std::string message = GetMessage();
  if (message.empty()) return;
  applicationMessageBox(message, MB_ICONEXCLAMATION, parent);
}

void QMErrorInfo::ShowChain(CWnd* parent) const {
  for (const QMErrorInfo* record = this; record; record = record->cause_.get()) record->Show(parent);
}

ErrorCode QMErrorInfoPtr::GetDescribedMessage(std::string& message) const {
  message.clear();
  return info_ ? info_->GetDescribedMessage(message) : ErrorCode{};
}

void QMErrorInfoPtr::Show(CWnd* parent) const {
  QMErrorInfoPtr kept = *this;  // windows go on working behind the boxes, and may replace this error
  if (kept) kept->ShowChain(parent);
}

void QMReportError(ErrorCode code, CWnd* parent) {
  QMMakeCurrentError(code).Show(parent);
  QMClearError();
}

// Only the code itself counts: an error that a cancel has caused is shown. QMIsUserCancelled also looks at
// causes.
void QMReportUnlessCancelled(ErrorCode code, CWnd* parent) {
  if (code && code != error::userCancelled) QMReportError(code, parent);
}

}  // namespace vr
