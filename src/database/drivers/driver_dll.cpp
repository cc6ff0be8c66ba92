#include "database/drivers/driver_dll.h"

#include "database/drivers/driver_library.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"
#include "model/enums.h"
#include "platform/base/enum_size.h"

namespace vr {

constexpr uint16_t kFirstMinorOfLayout1 = 52, kFirstMinorOfCurrentLayout = 55;

// For the current layout the minor number alone counts, whatever the major one is.
FieldLayout DriverStructVersionCheck(DriverVersion version, uint16_t exemptedMinor) {
  if (version.minor >= kFirstMinorOfCurrentLayout) return FieldLayout::Current;
  if (version.reaches(kFirstMinorOfLayout1) || version.minor == exemptedMinor) return FieldLayout::Layout1;
  return FieldLayout::Layout2;
}

// ---- Codes

static ErrorCode engineCodeOf(DriverCode code) {
  constexpr std::pair<DriverCode, ErrorCode> kCodes[] = {
      {DriverCode::Ok, 0},
      {DriverCode::Failed, error::databaseDllError},
      {DriverCode::MemoryFull, error::memoryFull},
      {DriverCode::FileNotFound, error::databaseFileNotFound},
      {DriverCode::FilePermission, error::filePermissionError},
      {DriverCode::FileIntegrity, error::fileIntegrityError},
      {DriverCode::UserCancelled, error::userCancelled},
      {DriverCode::NotImplemented, error::notImplemented},
      {DriverCode::ServerError, error::sqlServerError},
      {DriverCode::IncorrectPassword, error::incorrectPassword},
      {DriverCode::SessionNotOpened, error::sessionNotOpened},
      {DriverCode::ServerNotOpened, error::serverNotOpened},
      {DriverCode::Handled, error::handledByDatabaseDll},
      {DriverCode::TableNotOpened, error::tableNotOpened},
      {DriverCode::StillExecuting, error::queryStillExecuting},
      {DriverCode::OkWithNotice, 0},
  };
  for (const auto& [driverCode, engineCode] : kCodes)
    if (driverCode == code) return engineCode;
  return error::notSupported;
}

// Makes the code the current error, with the text as its cause unless that is empty.
static ErrorCode failWithDriverText(ErrorCode code, std::string_view text) {
  if (text.empty()) return QMSetError(code);
  return QMSetErrorWithCause(code, QMErrorInfo::Create(error::driverMessage, {}, std::string(text)));
}

ErrorCode MapDriverReturnCode(DriverCode code, std::string_view message, bool show) {
  const ErrorCode engineCode = engineCodeOf(code);
  if (!engineCode) return 0;
  const bool explains = code == DriverCode::Failed || code == DriverCode::ServerError;
  if (show && explains && !message.empty())
    QMShowErrorCode(error::driverMessage, message);
  else if (show && (explains || code == DriverCode::MemoryFull))
    QMShowErrorCode(engineCode);
  return failWithDriverText(engineCode, message);
}

bool DBShowsErrors() {
  return GetDatabaseOptions().morePrintEngineErrorMessages;
}

uint32_t DBOpenOptionBits() {
  constexpr uint32_t kDateTimeBits[] = {open_option::kDateTimeAsString, open_option::kDateTimeAsDate,
                                        open_option::kDateTimeAsDateTime};  // by VRConvertDateTimeType
  static_assert(std::size(kDateTimeBits) == enumSize<VRConvertDateTimeType>());
  const DatabaseOptionsGroup& options = GetDatabaseOptions();
  const auto conversion = size_t(options.ConvertDateTimeOption);
  uint32_t bits = conversion < std::size(kDateTimeBits) ? kDateTimeBits[conversion] : 0;
  if (!options.DOSString) bits |= open_option::kStringsNotDos;
  if (!options.DOSMemo) bits |= open_option::kMemosNotDos;
  return bits;
}

// ---- Loading and binding

DriverDLL::DriverDLL(std::string_view name, const DriverTraits& traits)
    : QMDLLModule(DBCompanionName(name)), driverName_(fileNameOf(name)), traits_(traits) {}

ErrorCode DriverDLL::Load() {
  const ErrorCode e = QMDLLModule::Load();
  return e && bindError_ ? QMSetCurrentError(bindError_) : e;
}

ErrorCode DriverDLL::Open() {
  if (auto e = Load()) return QMSetError(error::notSupported, e);
  const ErrorCode e = Start();
  if (e) static_cast<void>(Unload());
  return e;
}

ErrorCode DriverDLL::BindEntries() {
  const ErrorCode e = bindEntryPoints();
  if (!e) return 0;
  bindError_ = QMGetCurrentError();
  static_cast<void>(UnbindEntries());
  return e;
}

ErrorCode DriverDLL::UnbindEntries() {
  for (DriverFunction* entry : entries_) entry->address_ = nullptr;
  return 0;
}

ErrorCode DriverDLL::bindEntryPoints() {
  readVersion();
  const bool readsTables = traits_.kind == DriverKind::File || traits_.kind == DriverKind::Server;
  // Despite its name, the option notes a driver with the current layout
  // (framework/options/database_options.h).
  if (readsTables && GetFieldLayout() == FieldLayout::Current) GetDatabaseOptions().olderDriverLoaded = true;

  const bool minorIsLimited = version_.major == 1 || traits_.limitsMajorZero;
  if (version_.major > 1 || (minorIsLimited && version_.minor > traits_.newestMinor)) return RefuseVersion();
  for (DriverFunction* entry : entries_)
    if (auto e = entry->bind()) return e;
  return 0;
}

void DriverDLL::readVersion() {
  constexpr DriverVersion kUnstated{1, 0};
  version_ = kUnstated;
  auto* entry = library().entry<DriverVersionEntry>(traits_.versionEntry);
  char message[kDriverMessageSize] = {};
  if (entry && entry(&version_.major, &version_.minor, message) != DriverCode::Ok) version_ = kUnstated;
}

ErrorCode DriverDLL::RefuseVersion() {
  if (DBShowsErrors()) QMShowErrorCode(error::driverVersionTooNew, driverName_);
  const ErrorCode cause = QMSetError(error::driverVersionTooNew, 0, driverName_);
  return QMSetError(error::missingDriverFunction, cause, driverName_);
}

DriverFunction::DriverFunction(DriverDLL& driver, const char* name, EntryRule rule)
    : driver_(driver), name_(name), rule_(std::move(rule)) {
  driver.entries_.push_back(this);
}

ErrorCode DriverFunction::bind() {
  const DriverVersion version = driver_.GetVersion();
  const bool isSuperseded = rule_.upTo != EntryRule().upTo && version.reaches(rule_.upTo + 1);
  if (!version.reaches(rule_.from) || isSuperseded) return 0;
  if (rule_.onlyIf && !rule_.onlyIf()) return 0;

  address_ = driver_.FindEntry(name_);
  if (address_ || rule_.need == EntryNeed::Optional) return 0;
  if (rule_.optionalIf && rule_.optionalIf()) return 0;

  const std::string& driverName = driver_.GetDriverName();
  if (rule_.need == EntryNeed::Required && DBShowsErrors())
    QMShowErrorCode(error::missingDriverFunction, driverName, name_);
  // An error has room for one argument only, and this message has two. So the whole text becomes its cause.
  return failWithDriverText(
      error::missingDriverFunction,
      QMFormatMessage(error::missingDriverFunction.value, driverName, name_).value_or(name_));
}

// ---- Calling

ErrorCode DriverDLL::Route(const std::function<ErrorCode()>& steps) {
  if (auto e = RequireLoaded()) return e;
  ErrorCode result = 0;
  if (auto e = Run([&] { result = guarded(steps); })) return e;
  return result;
}

ErrorCode DriverFunction::answerWithoutCall() const {
  if (auto e = driver_.RequireLoaded()) return e;
  return rule_.absent ? QMSetError(rule_.absent) : 0;
}

ErrorCode DriverFunction::route(const CallOptions& options, const Call& call) const {
  char message[kDriverMessageSize] = {};
  putDriverText(message, sizeof message, options.message);
  DriverCode code = DriverCode::Ok;
  auto enter = [&] {
    code = call(message);
  };
  if (options.onCallingThread || (rule_.startsOrEnds && driver_.IsThreadSafe())) {
    enter();
  } else if (auto e = driver_.Run(std::ref(enter))) {
    return e;
  }
  if (code == DriverCode::Ok) return 0;

  std::string_view text(message, strnlen(message, sizeof message));
  if (text == options.message) text = {};  // What the engine put there explains no failure.
  return MapDriverReturnCode(code, text, options.show.value_or(DBShowsErrors()));
}

}  // namespace vr
