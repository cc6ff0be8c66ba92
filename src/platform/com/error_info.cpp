/*
 * Keeps one error object for each thread, in a thread-local pointer. raiseError wraps a
 * description in a StoredError and puts it there; GetErrorInfo and takeErrorInfo both empty the
 * place as they read, so an error is fetched once.
 */
#include "platform/com/error_info.h"

#include "platform/com/bstr.h"
#include "platform/com/object.h"

namespace vr {
namespace {

class StoredError : public Parts<CCmdTarget, IErrorInfo> {
 public:
  explicit StoredError(const ErrorInfo& info) : info_(info) {}
  HRESULT GetGUID(GUID* iid) override { return answer(info_.iid, iid); }
  HRESULT GetSource(BSTR* text) override { return copy(info_.source, text); }
  HRESULT GetDescription(BSTR* text) override { return copy(info_.description, text); }
  HRESULT GetHelpFile(BSTR* text) override { return copy(info_.helpFile, text); }
  HRESULT GetHelpContext(uint32_t* context) override { return answer(info_.helpContext, context); }

 private:
  // An empty text goes out as a null BSTR, which by convention means the same. The receiver frees
  // the others.
  static HRESULT copy(const std::string& from, BSTR* to) {
    if (!to) return E_POINTER;
    *to = from.empty() ? nullptr : SysAllocString(from);
    return S_OK;
  }
  ErrorInfo info_;
};

thread_local ComPtr<IErrorInfo> current;

}  // namespace

HRESULT SetErrorInfo(uint32_t reserved, IErrorInfo* info) {
  if (reserved) return E_INVALIDARG;
  // Counts a reference of its own and releases the previous error; a null `info` just clears.
  current = ComPtr(info);
  return S_OK;
}

HRESULT GetErrorInfo(uint32_t reserved, IErrorInfo** info) {
  if (reserved) return E_INVALIDARG;
  if (!info) return E_POINTER;
  *info = current.detach();
  return *info ? S_OK : S_FALSE;
}

void clearErrorInfo() {
  if (current) current = nullptr;
}

ComPtr<IErrorInfo> createErrorInfo(const ErrorInfo& info) {
  return ComPtr<IErrorInfo>(new StoredError(info));
}

HRESULT raiseError(HRESULT status, const ErrorInfo& info) {
  static_cast<void>(SetErrorInfo(0, createErrorInfo(info).get()));
  return status;
}

ErrorInfo takeErrorInfo() {
  ErrorInfo result;
  // Emptied before the object is asked, and also when a getter fails. The object may come from
  // elsewhere, hence the use of its interface only.
  ComPtr<IErrorInfo> info = std::exchange(current, nullptr);
  if (!info) return result;
  Bstr description, source, helpFile;
  static_cast<void>(info->GetGUID(&result.iid));
  static_cast<void>(info->GetDescription(description.out()));
  static_cast<void>(info->GetSource(source.out()));
  static_cast<void>(info->GetHelpFile(helpFile.out()));
  static_cast<void>(info->GetHelpContext(&result.helpContext));
  result.description = description.text();
  result.source = source.text();
  result.helpFile = helpFile.text();
  return result;
}

}  // namespace vr
