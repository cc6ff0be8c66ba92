// What a failed method tells beside its status. It belongs to the thread until somebody fetches it.
#pragma once
#include <string>

#include "platform/com/com_ptr.h"
#include "platform/com/interfaces.h"

namespace vr {

struct ErrorInfo {
  GUID iid;  // the interface whose method failed
  std::string description, source, helpFile;
  uint32_t helpContext = 0;
};
ComPtr<IErrorInfo> createErrorInfo(const ErrorInfo&);
// Makes the information the thread's, and answers the status.
HRESULT raiseError(HRESULT status, const ErrorInfo&);
ErrorInfo takeErrorInfo();  // Takes the thread's information, and clears it. Empty if there is none.
void clearErrorInfo();

}  // namespace vr
