#include "framework/objects/automation_error.h"

#include "framework/app/message.h"
#include "framework/app/module_app.h"
#include "platform/com/error_info.h"
#include "text_ids.h"

namespace vr {

// Whatever an inner call left there would be read as the reason.
static HRESULT withoutInformation(HRESULT status) {
  clearErrorInfo();
  return status;
}

HRESULT SetAutomationError(const GUID& iid, ErrorCode code, std::string_view description) try {
  const QMModuleApp* app = QMGetModuleApp();
  return raiseError(automationStatus(code), {iid, std::string(description), app ? app->applicationName : ""});
} catch (const std::bad_alloc&) {
  return withoutInformation(E_OUTOFMEMORY);
}

HRESULT ErrorCodeToHResult(const GUID& iid, ErrorCode code) try {
  if (!code) return S_OK;
  if (code == error::memoryFull) return withoutInformation(E_OUTOFMEMORY);
  if (code == error::notImplemented) return withoutInformation(E_NOTIMPL);
  std::string message;
  ErrorCode described = QMMakeCurrentError(code)->GetDescribedMessage(message);
  return SetAutomationError(iid, described, message);
} catch (const std::bad_alloc&) {
  return withoutInformation(E_OUTOFMEMORY);
}

HRESULT RaiseAutomationErrorFromString(const GUID& iid, uint32_t textId) try {
  return SetAutomationError(iid, uint16_t(textId), QMFormatMessage(textId).value_or(""));
} catch (const std::bad_alloc&) {
  return withoutInformation(E_OUTOFMEMORY);
}

std::string TakeDescription(HRESULT status) {
  constexpr HRESULT kAlreadyExists = hresult(0x800700B7);
  // An error code is the id of its text, too.
  constexpr struct {
    HRESULT status;
    uint32_t text;
  } kWithoutInformation[] = {
      {E_ACCESSDENIED, error::accessDenied.value},
      {E_OUTOFMEMORY, error::memoryFull.value},
      {E_NOTIMPL, error::notImplemented.value},
      // An object of this kind cannot do it, or not at this moment.
      {E_UNEXPECTED, error::notSupported.value},
      {E_INVALIDARG, textId::valueNotValid},
      {E_POINTER, textId::objectGone},
      {DISP_E_TYPEMISMATCH, textId::wrongValueType},
      // An object that was passed is of another kind.
      {E_NOINTERFACE, textId::wrongValueType},
      {DISP_E_UNKNOWNNAME, textId::wrongValueType},
      {DISP_E_MEMBERNOTFOUND, textId::wrongValueType},
      {DISP_E_BADINDEX, textId::noSuchItem},
      {kAlreadyExists, textId::existsAlready},
  };
  if (std::string told = takeErrorInfo().description; !told.empty()) return told;
  for (auto& known : kWithoutInformation)
    if (known.status == status) return QMLoadString(known.text).value_or("");
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text = "error 0x";
  for (int shift = 28; shift >= 0; shift -= 4) text += kDigits[uint32_t(status) >> shift & 15];
  return text;
}

AutomationCall::AutomationCall() : outer_(std::exchange(QMGetThreadData().currentError, {})) {
  clearErrorInfo();
}

AutomationCall::~AutomationCall() {
  QMGetThreadData().currentError = std::move(outer_);
}

}  // namespace vr
