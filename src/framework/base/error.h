// How failures are told. Functions answer a code; what else is known stands in the thread's error chain, from
// the outermost operation down to the cause:
//
//   if (auto e = file.Open(path, flags)) return QMSetError(error::reportNotOpened, e, path);
//
// Code that cannot answer a code throws the chain (QMThrowError), and guarded() turns it back.
#pragma once
#include <atomic>
#include <exception>
#include <string>
#include <type_traits>
#include <utility>

#include "errors.h"

namespace vr {

class CWnd;
class QMErrorInfo;

// Shares an error record. An empty one means no error.
class QMErrorInfoPtr {
 public:
  QMErrorInfoPtr() = default;
  explicit QMErrorInfoPtr(const QMErrorInfo* shared);
  QMErrorInfoPtr(const QMErrorInfoPtr& o) : QMErrorInfoPtr(o.info_) {}
  QMErrorInfoPtr(QMErrorInfoPtr&& o) noexcept : info_(std::exchange(o.info_, nullptr)) {}
  QMErrorInfoPtr& operator=(QMErrorInfoPtr o) noexcept {
    std::swap(info_, o.info_);
    return *this;
  }
  ~QMErrorInfoPtr() {
    if (info_) release();
  }
  const QMErrorInfo* get() const { return info_; }
  const QMErrorInfo* operator->() const { return info_; }
  const QMErrorInfo& operator*() const { return *info_; }
  explicit operator bool() const { return info_ != nullptr; }
  bool operator==(const QMErrorInfoPtr& o) const { return info_ == o.info_; }
  ErrorCode code() const;  // The outermost code; 0 if there is no error.

  // The chain for the exception that is being handled. It is never empty: an unknown exception gives
  // error::notSupported.
  static QMErrorInfoPtr FromException();
  // Throws the platform's exception for the error, so that code between can tell them apart. Returns if there
  // is no error.
  void Throw() const;
  void Show(CWnd* parent = nullptr) const;  // the whole chain
  // Asks the error's record for the message; answers 0 if there is no error.
  ErrorCode GetDescribedMessage(std::string& message) const;

 private:
  // The error of the current exception alone, without the thread's chain.
  static QMErrorInfoPtr withoutChain();
  void release();
  const QMErrorInfo* info_ = nullptr;
};

// One record of a chain. It never changes, so several chains may share their causes.
class QMErrorInfo {
 public:
  // Answers an empty pointer for code 0. When the memory is full, the cause stands in for the record, or else
  // the record for a full memory.
  static QMErrorInfoPtr Create(ErrorCode, QMErrorInfoPtr cause = {}, std::string text = {}) noexcept;
  static QMErrorInfoPtr CreateOle(HRESULT) noexcept;  // The code is error::oleError.

  ErrorCode code() const { return code_; }
  const QMErrorInfoPtr& cause() const { return cause_; }
  const std::string& text() const { return text_; }  // fills the placeholder of the code's message
  HRESULT status() const { return status_; }         // Only an OLE error has one.

  bool HasCode(ErrorCode) const;  // Also looks at its causes.
  bool HasAnyCodeOf(const QMErrorInfo&) const;
  ErrorCode GetRootCode() const;

  std::string GetMessage() const;  // empty when the code has no text
  std::string GetRootMessage() const;
  // What clients are told: the innermost record that has a text. Without one, an empty message and the own
  // code.
  ErrorCode GetDescribedMessage(std::string& message) const;
  void Show(CWnd* parent = nullptr) const;       // Shows nothing if the code has no text.
  void ShowChain(CWnd* parent = nullptr) const;  // one box for each record, the outermost first

 protected:
  QMErrorInfo(ErrorCode code, QMErrorInfoPtr cause, std::string text)
      : QMErrorInfo(code, std::move(cause), std::move(text), S_OK, 0) {}
  virtual ~QMErrorInfo() = default;

 private:
  friend class QMErrorInfoPtr;
  struct Permanent;
  QMErrorInfo(ErrorCode code, QMErrorInfoPtr cause, std::string text, HRESULT status, uint32_t uses)
      : code_(code), cause_(std::move(cause)), text_(std::move(text)), status_(status), uses_(uses) {}
  ErrorCode code_;
  QMErrorInfoPtr cause_;
  std::string text_;
  HRESULT status_;
  mutable std::atomic<uint32_t> uses_;
};

// A chain that no exception of the platform stands for.
struct QMReturnException : CException {
  QMErrorInfoPtr error;
  explicit QMReturnException(QMErrorInfoPtr e) : error(std::move(e)) {}
  explicit QMReturnException(ErrorCode code) : error(QMErrorInfo::Create(code)) {}
};

// ---- The thread's current error. It stays until the next one; success does not clear it.

QMErrorInfoPtr QMGetCurrentError();
ErrorCode QMSetCurrentError(QMErrorInfoPtr);  // answers its code
// Puts a record for the code on top, unless it is there already. 0 clears.
QMErrorInfoPtr QMMakeCurrentError(ErrorCode);
// The ordinary way to fail: a record for the code on top of that for the cause, which a lower function
// answered. Without a cause the chain starts anew. Answers the code.
ErrorCode QMSetError(ErrorCode, ErrorCode cause = 0, std::string text = {});
ErrorCode QMSetErrorWithCause(ErrorCode, QMErrorInfoPtr cause, std::string text = {});
// Wraps an error, if there is one: answers 0 if there is no cause, else the code with that cause.
inline ErrorCode withCause(ErrorCode code, ErrorCode cause) {
  return cause ? QMSetError(code, cause) : cause;
}
ErrorCode QMSetErrorFromException();  // Takes the exception that is being handled. Never answers 0.
ErrorCode QMSetOleError(HRESULT);     // for a failed status; answers 0 for any other
bool QMIsUserCancelled(ErrorCode);  // Whether the code, or one of its causes, is that the user has cancelled.
void QMClearError();
void QMThrowCurrentError();                             // returns when there is none
void QMThrowError(ErrorCode);                           // with its chain; returns for 0
void QMReportError(ErrorCode, CWnd* parent = nullptr);  // shows the chain and clears it
void QMReportUnlessCancelled(ErrorCode, CWnd* parent);  // QMReportError, but for what the user cancelled
ErrorCode QMErrorFromHResult(HRESULT);

// Runs f, which answers a code or nothing. An exception becomes the current error, and its code the answer.
template <class F>
ErrorCode guarded(F&& f) {
  try {
    if constexpr (std::is_void_v<std::invoke_result_t<F>>) {
      std::forward<F>(f)();
      return 0;
    } else {
      return std::forward<F>(f)();
    }
  } catch (...) {
    return QMSetErrorFromException();
  }
}

inline ErrorCode QMErrorInfoPtr::code() const {
  return info_ ? info_->code() : ErrorCode{};
}

}  // namespace vr
