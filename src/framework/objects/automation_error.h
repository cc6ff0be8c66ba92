// Failures on their way to clients: an error code becomes an HRESULT, and its message the thread's
// IErrorInfo.
//
//   HRESULT CMReport::SaveAs(BSTR path) {
//     return automationCall<IReport>([&] { return document().SaveToPath(textOf(path)); });
//   }
#pragma once
#include <string>
#include <string_view>

#include "framework/base/error.h"
#include "platform/com/basics.h"

namespace vr {

// What stands for the code in an HRESULT: a failure of the interface's own, which numbers them from 0x200 on.
constexpr HRESULT automationStatus(ErrorCode code) {
  return hresult((code.value + 0x200) | 0x80040000);
}
// Tells the innermost error of the code's chain that has a text. error::memoryFull and error::notImplemented
// have standard statuses, without information.
HRESULT ErrorCodeToHResult(const GUID& iid, ErrorCode);
HRESULT SetAutomationError(const GUID& iid, ErrorCode, std::string_view description);
// Leaves the thread's current error as it is.
HRESULT RaiseAutomationErrorFromString(const GUID& iid, uint32_t textId);
// Why a call failed, in words: what the thread's error information tells, which is cleared, or else the
// status.
std::string TakeDescription(HRESULT);
inline HRESULT ReturnHResult(HRESULT h) {  // Nothing here calls it.
  return h;
}

// A client's call begins without the errors of earlier ones, and leaves the thread's current error as it
// found it: the call may come from an event, while we are in the middle of failing.
class AutomationCall {
 public:
  AutomationCall();
  ~AutomationCall();
  AutomationCall(const AutomationCall&) = delete;

 private:
  QMErrorInfoPtr outer_;
};

// Runs a method of interface I. f answers an ErrorCode, an HRESULT or nothing; exceptions become statuses
// too.
template <class I, class F>
HRESULT automationCall(F&& f) {
  AutomationCall call;
  HRESULT status = S_OK;
  ErrorCode e = guarded([&]() -> ErrorCode {
    if constexpr (std::is_same_v<std::invoke_result_t<F>, HRESULT>) {
      status = f();
      return 0;
    } else if constexpr (std::is_void_v<std::invoke_result_t<F>>) {
      f();
      return 0;
    } else {
      return f();
    }
  });
  return e ? ErrorCodeToHResult(I::iid, e) : status;
}

}  // namespace vr
