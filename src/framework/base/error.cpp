/*
 * Keeps failures as reference-counted chains of records, and turns them into exceptions and back.
 * Throw picks the exception type by the codes in the chain and attaches the chain to it;
 * FromException maps the type back to a code and then recovers the attached chain. The functions
 * below that store a chain as the thread's current error, where later codes can be put on top of
 * it. A few records stand ready in static storage, so that reporting a full memory needs none.
 */
#include "framework/base/error.h"

#include <stdexcept>

#include "framework/base/thread_data.h"

namespace vr {

namespace {

// The chain that an exception of the platform stands for travels beside it.
struct CarriedChain {
  QMErrorInfoPtr chain;
};
// Handlers for E still match, while the second base lets FromException find the chain without
// knowing E.
template <class E>
struct Carrying : E, CarriedChain {
  Carrying(E e, QMErrorInfoPtr chain) : E(std::move(e)), CarriedChain{std::move(chain)} {}
};
template <class E>
[[noreturn]] void throwCarrying(E e, QMErrorInfoPtr chain) {
  throw Carrying<E>(std::move(e), std::move(chain));
}

bool within(ErrorCode code, ErrorCode first, uint32_t last) {
  return code.value >= first.value && code.value <= last;
}
// The codes from error::archiveError and error::fileError up to these are the causes of their exceptions.
constexpr uint32_t kLastArchiveError = 14666, kLastFileError = 14563;

}  // namespace

// Made without any memory, for when there is none left. They outlive everybody.
struct QMErrorInfo::Permanent {
  QMErrorInfo memory = record(error::memoryFull), resources = record(error::systemResourcesLow),
              notImplemented = record(error::notImplemented), notSupported = record(error::notSupported);

  // It begins with a use that nobody gives back.
  static QMErrorInfo record(ErrorCode code) { return {code, {}, {}, S_OK, 1}; }
  static const Permanent& all() {
    // Placement new into static storage means that no destructor runs at exit, so pointers to
    // these records stay valid while other statics are destroyed.
    alignas(Permanent) static char place[sizeof(Permanent)];
    static const auto& records = *new (place) Permanent;
    return records;
  }
};

QMErrorInfoPtr::QMErrorInfoPtr(const QMErrorInfo* shared) : info_(shared) {
  if (info_) info_->uses_.fetch_add(1, std::memory_order_relaxed);
}

void QMErrorInfoPtr::release() {
  // A loop, since a chain may be longer than the stack is deep.
  for (const QMErrorInfo* last = info_; last && last->uses_.fetch_sub(1, std::memory_order_acq_rel) == 1;) {
    // The cause is detached before the delete, or else the record's destructor would release it
    // and recurse down the chain. The next round gives back that use, and stops at a cause that
    // others still share.
    const QMErrorInfo* next = std::exchange(const_cast<QMErrorInfo*>(last)->cause_.info_, nullptr);
    delete last;
    last = next;
  }
}

QMErrorInfoPtr QMErrorInfo::Create(ErrorCode code, QMErrorInfoPtr cause, std::string text) noexcept {
  if (!code) return {};
  // The cause is copied, not moved, because the fallback below still needs it when the allocation
  // fails.
  if (auto* made = new (std::nothrow) QMErrorInfo(code, cause, std::move(text), S_OK, 0))
    return QMErrorInfoPtr(made);
  return cause ? cause : QMErrorInfoPtr(&Permanent::all().memory);
}

QMErrorInfoPtr QMErrorInfo::CreateOle(HRESULT status) noexcept try {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text = "OLE Error 0x";
  for (int shift = 28; shift >= 0; shift -= 4) text += kDigits[uint32_t(status) >> shift & 15];
  return QMErrorInfoPtr(new QMErrorInfo(error::oleError, {}, std::move(text), status, 0));
} catch (const std::bad_alloc&) {
  return QMErrorInfoPtr(&Permanent::all().memory);
}

bool QMErrorInfo::HasCode(ErrorCode code) const {
  for (const QMErrorInfo* i = this; i; i = i->cause_.get())
    if (i->code_ == code) return true;
  return false;
}

bool QMErrorInfo::HasAnyCodeOf(const QMErrorInfo& other) const {
  for (const QMErrorInfo* i = &other; i; i = i->cause_.get())
    if (HasCode(i->code_)) return true;
  return false;
}

// ---- Chains as exceptions. Whoever throws and whoever catches agree on the code; the chain below it stays
// whole.

void QMErrorInfoPtr::Throw() const {
  if (!info_) return;
  // This code and the next two are searched for in the whole chain, so a full memory deep below
  // another code still arrives as bad_alloc. The later tests look at the outermost code alone.
  if (info_->HasCode(error::memoryFull)) throwCarrying(std::bad_alloc(), *this);
  if (info_->HasCode(error::systemResourcesLow)) throwCarrying(CResourceException(), *this);
  if (info_->HasCode(error::notImplemented)) throwCarrying(CNotSupportedException(), *this);
  ErrorCode code = info_->code();
  // The exception's cause is the distance from the first code: archiveError + 3 is thrown with
  // cause 3, and withoutChain adds the two again.
  if (within(code, error::archiveError, kLastArchiveError))
    throwCarrying(CArchiveException(int(code.value - error::archiveError.value)), *this);
  if (code == error::oleError) throwCarrying(COleException(info_->status()), *this);
  if (within(code, error::fileError, kLastFileError))
    throwCarrying(CFileException(int(code.value - error::fileError.value), {}, -1), *this);
  throw QMReturnException(*this);
}

QMErrorInfoPtr QMErrorInfoPtr::withoutChain() {
  const auto& permanent = QMErrorInfo::Permanent::all();
  try {
    // Rethrows the exception being handled to sort it by type. Outside a handler there is none,
    // and the bare throw would call std::terminate.
    throw;
  } catch (const QMReturnException& e) {
    // An exception with an empty chain falls through to notSupported at the end.
    if (e.error) return e.error;
  } catch (const std::bad_alloc&) {
    return QMErrorInfoPtr(&permanent.memory);
  } catch (const std::length_error&) {  // what no memory could hold
    return QMErrorInfoPtr(&permanent.memory);
  } catch (const CResourceException&) {
    return QMErrorInfoPtr(&permanent.resources);
  } catch (const CNotSupportedException&) {
    return QMErrorInfoPtr(&permanent.notImplemented);
  } catch (const CArchiveException& e) {
    return QMErrorInfo::Create(error::archiveError.value + uint32_t(e.cause));
  } catch (const CFileException& e) {
    return QMErrorInfo::Create(error::fileError.value + uint32_t(e.cause));
  } catch (const COleException& e) {
    return QMErrorInfo::CreateOle(e.status);
  } catch (const COleDispatchException& e) {
    if (e.description.empty()) return QMErrorInfo::CreateOle(e.status);
    return QMErrorInfoPtr(new QMErrorInfo(error::oleError, {}, e.description, e.status, 0));
  } catch (...) {
  }
  return QMErrorInfoPtr(&permanent.notSupported);
}

QMErrorInfoPtr QMErrorInfoPtr::FromException() {
  QMErrorInfoPtr record = withoutChain();
  try {
    throw;
  } catch (const CarriedChain& c) {
    // The codes differ when Throw chose the type by a deeper cause. A chain with memoryFull below
    // another code comes back with a new memoryFull record on top of all of it.
    return c.chain.code() == record.code() ? c.chain : QMErrorInfo::Create(record.code(), c.chain);
  } catch (...) {
    return record;
  }
}

// ---- The thread's current error

QMErrorInfoPtr QMGetCurrentError() {
  return QMGetThreadData().currentError;
}

ErrorCode QMSetCurrentError(QMErrorInfoPtr e) {
  ErrorCode code = e.code();
  QMGetThreadData().currentError = std::move(e);
  return code;
}

// A chain that already has this code on top is kept as it is. Otherwise the whole current chain
// becomes the cause of a new record.
QMErrorInfoPtr QMMakeCurrentError(ErrorCode code) {
  QMErrorInfoPtr& current = QMGetThreadData().currentError;
  if (!code)
    current = {};
  else if (current.code() != code)
    current = QMErrorInfo::Create(code, current);
  return current;
}

// The cause's code picks up the chain that the lower function left, and cause 0 clears it first.
// For code 0 the cause is not looked up, and the current error ends up empty.
ErrorCode QMSetError(ErrorCode code, ErrorCode cause, std::string text) {
  return QMSetErrorWithCause(code, code ? QMMakeCurrentError(cause) : QMErrorInfoPtr(), std::move(text));
}

ErrorCode QMSetErrorWithCause(ErrorCode code, QMErrorInfoPtr cause, std::string text) {
  static_cast<void>(QMSetCurrentError(QMErrorInfo::Create(code, std::move(cause), std::move(text))));
  // Answers the code asked for, even if memory ran out and Create handed back the cause instead of
  // a new record.
  return code;
}

ErrorCode QMSetErrorFromException() {
  return QMSetCurrentError(QMErrorInfoPtr::FromException());
}

ErrorCode QMSetOleError(HRESULT status) {
  return failed(status) ? QMSetCurrentError(QMErrorInfo::CreateOle(status)) : ErrorCode();
}

bool QMIsUserCancelled(ErrorCode code) {
  // This can change the current error: a code that is not on top of the chain is put there before
  // the search.
  return code && QMMakeCurrentError(code)->HasCode(error::userCancelled);
}

void QMClearError() {
  QMGetThreadData().currentError = {};
}

void QMThrowCurrentError() {
  QMGetCurrentError().Throw();
}

void QMThrowError(ErrorCode code) {
  if (code) QMMakeCurrentError(code).Throw();
}

ErrorCode QMErrorFromHResult(HRESULT status) {
  if (status == S_OK) return 0;
  bool memory = status == E_OUTOFMEMORY || status == hresult(0x80030008);  // how storages tell a full memory
  return memory ? error::memoryFull : error::notSupported;
}

}  // namespace vr
