// A database driver as the engine holds it, and how its entries are bound and called.
//
//   class SomeDriver : public DriverDLL {
//     DriverEntry<some_entry::Close> close_{*this, "Close"};  // must be there
//     DriverEntry<some_entry::Open> open_{*this, "Open", {.upTo = 5}};
//     DriverEntry<some_entry::OpenVer16> open16_{*this, "OpenVer16", {.from = 6}};
//     DriverEntry<some_entry::Seek> seek_{*this, "Seek", {.need = Optional, .absent =
//     error::notImplemented}};
//   };
//   if (auto e = open16_ ? open16_(path, &handle, flags) : open_(path, &handle)) return e;
//
// Entries are bound in the order of their declaration. A driver that is not loaded stands for one that a
// report names but this machine lacks: all its operations answer error::physicalDatabaseNotFound.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/drivers/driver_api.h"
#include "framework/app/library.h"
#include "framework/app/server_thread.h"
#include "framework/base/error.h"

namespace vr {

// These numbers are neither stored nor passed to anybody.
enum class DriverKind { File = 0, Server = 1, Dictionary = 3, Directory = 4, InfoLib = 6 };

// Version 1.15 has the minor number 15.
struct DriverVersion {
  uint16_t major = 0, minor = 0;
  // A major number other than 1 counts as the newest.
  bool reaches(uint16_t firstMinor) const { return major != 1 || minor >= firstMinor; }
};

// The layout of a driver's field records. `exemptedMinor` is the one older version of the driver's kind whose
// records have the second name already, as in Layout1.
FieldLayout DriverStructVersionCheck(DriverVersion, uint16_t exemptedMinor);

// The engine's code for a driver's. A failure becomes the current error, with the driver's message as its
// cause. With `show` the user sees the message of Failed and ServerError, and that memory is full.
ErrorCode MapDriverReturnCode(DriverCode, std::string_view message, bool show);

bool DBShowsErrors();         // Whether the database options allow error messages.
uint32_t DBOpenOptionBits();  // The bits of open_option that the database options ask for.

// What all drivers of one kind have in common.
struct DriverTraits {
  DriverKind kind;
  const char* versionEntry;
  uint16_t newestMinor;
  uint16_t exemptedMinor = 0;   // See DriverStructVersionCheck.
  bool limitsMajorZero = true;  // Otherwise every version 0.x is accepted.
};

enum class EntryNeed {
  Required,          // Without it the driver is refused, and the user is told its name.
  RequiredSilently,  // Without it the driver is refused.
  Optional,
};

struct EntryRule {
  uint16_t from = 0, upTo = 0xFFFF;  // The minor versions that have it; in others it is not looked up.
  EntryNeed need = EntryNeed::Required;
  ErrorCode absent = error::notSupported;  // What a call answers when it is not bound.
  bool startsOrEnds = false;               // The entry runs without telling the driver of the calling thread.
  // Conditions may ask for the entries that are declared before this one.
  std::function<bool()> onlyIf;      // The entry is looked up only when this answers true.
  std::function<bool()> optionalIf;  // The entry may be missing when this answers true.
};

// What one call does differently.
struct CallOptions {
  bool onCallingThread = false;  // The driver has allowed that for this connection.
  std::optional<bool> show;      // Stands in for DBShowsErrors.
  std::string_view message;      // What the entry finds in its message buffer.
};

class DriverFunction;

class DriverDLL : public QMDLLModule {
 public:
  // "XQBXBSE.DLL", as reports name it. The library that is loaded for it is "X2BXBSE.DLL" (GetFileName).
  const std::string& GetDriverName() const { return driverName_; }
  DriverKind GetDriverKind() const { return traits_.kind; }
  DriverVersion GetVersion() const { return version_; }
  FieldLayout GetFieldLayout() const { return DriverStructVersionCheck(version_, traits_.exemptedMinor); }

  // Answers error::libraryLoadFailed when there is no such library, and error::missingDriverFunction when it
  // lacks an entry or is too new; in that case the cause is error::driverVersionTooNew.
  ErrorCode Load() override;
  // Loads the driver and starts it. A failure to load is error::notSupported, with Load's error as its cause;
  // after any failure the driver is not loaded.
  ErrorCode Open();
  virtual ErrorCode Start() = 0;  // Calls the initialise entry of the kind.
  virtual ErrorCode End() = 0;    // Calls its terminate entry.

  static ErrorCode MapDriverError(DriverCode code, std::string_view message) {
    return MapDriverReturnCode(code, message, DBShowsErrors());
  }

 protected:
  using enum EntryNeed;

  // Only the file name counts: a driver is never loaded from a folder that a report names.
  DriverDLL(std::string_view name, const DriverTraits&);

  // Answers 0 when the driver is loaded, and otherwise error::physicalDatabaseNotFound.
  ErrorCode RequireLoaded() const { return IsLoaded() ? 0 : QMSetError(error::physicalDatabaseNotFound); }
  // Runs a wrapper's steps where the library may be entered, so that they share one trip to the server
  // thread. An exception ends there as its code.
  ErrorCode Route(const std::function<ErrorCode()>& steps);
  // Tells the user of a driver that is too new, and answers the code with which binding fails.
  virtual ErrorCode RefuseVersion();

 private:
  friend class DriverFunction;
  ErrorCode BindEntries() final;
  ErrorCode UnbindEntries() final;
  ErrorCode bindEntryPoints();
  void readVersion();

  const std::string driverName_;
  const DriverTraits traits_;
  DriverVersion version_;
  std::vector<DriverFunction*> entries_;
  QMErrorInfoPtr bindError_;
};

// Makes a driver of that class and opens it. After a failure `driver` is as it was.
template <class Driver>
ErrorCode DBOpenDriver(std::string_view name, std::unique_ptr<Driver>& driver) {
  return guarded([&]() -> ErrorCode {
    auto made = std::make_unique<Driver>(name);
    if (auto e = made->Open()) return e;
    driver = std::move(made);
    return 0;
  });
}

// The part of an entry that does not depend on its signature.
class DriverFunction {
 public:
  DriverFunction(DriverDLL&, const char* name, EntryRule = {});
  DriverFunction(const DriverFunction&) = delete;
  explicit operator bool() const { return address_ != nullptr; }  // Whether it is bound.

 protected:
  using Call = std::function<DriverCode(DriverMessage)>;
  bool callable() const { return address_ && driver_.IsLoaded(); }
  ErrorCode answerWithoutCall() const;
  ErrorCode route(const CallOptions&, const Call&) const;

  void* address_ = nullptr;

 private:
  friend class DriverDLL;
  ErrorCode bind();
  DriverDLL& driver_;
  const char* const name_;
  const EntryRule rule_;
};

template <class Signature>
class DriverEntry : public DriverFunction {
 public:
  using DriverFunction::DriverFunction;

  // Calls the entry with the arguments and a message buffer, on a thread that may enter the library, and
  // answers the engine's code for what it says.
  template <class... A>
  ErrorCode operator()(A... arguments) const {
    if (!callable() || IsDLLServerThreadEnabled()) return With({}, arguments...);
    char message[kDriverMessageSize] = {};
    const DriverCode code = Unrouted(arguments..., message);
    if (code == DriverCode::Ok) return 0;
    return DriverDLL::MapDriverError(code, {message, strnlen(message, sizeof message)});
  }

  template <class... A>
  ErrorCode With(const CallOptions& options, A... arguments) const {
    if (!callable()) return answerWithoutCall();
    auto call = [&](DriverMessage message) {
      return Unrouted(arguments..., message);
    };
    return route(options, std::ref(call));
  }

  // Calls a bound entry here and now. The caller brings the message buffer, and gets the driver's own code.
  template <class... A>
  DriverCode Unrouted(A... arguments) const {
    return reinterpret_cast<Signature*>(address_)(arguments...);
  }
};

// Declares the member for an entry whose signature has the entry's name; the rule may follow.
#define VR_BIND(kind, name, member, ...) \
  DriverEntry<kind::name> member {       \
    *this, #name, __VA_ARGS__            \
  }

// Calls an entry whose last argument before the message is a flag that it sets. After a failure the answer is
// false.
template <class Entry, class... A>
ErrorCode askDriver(bool& answer, const Entry& entry, A... arguments) {
  DriverFlag flag = 0;
  const ErrorCode e = entry(arguments..., &flag);
  answer = !e && flag;
  return e;
}

// Runs `copy` over what a driver has handed out, and then `free`, even when copying throws. Answers the first
// failure.
template <class Copy, class Free>
ErrorCode copyAndFree(const Copy& copy, const Free& free) {
  const ErrorCode copied = guarded(copy);
  if (!copied) return free();
  const QMErrorInfoPtr failure = QMGetCurrentError();
  static_cast<void>(free());
  static_cast<void>(QMSetCurrentError(failure));
  return copied;
}

// Copies the text that `fetch` hands out and gives it back to `free`. Both get the address of the pointer.
template <class Fetch, class Free>
ErrorCode takeDriverText(std::string& text, const Fetch& fetch, const Free& free,
                         FieldType type = FieldType::String) {
  text.clear();
  char* fetched = nullptr;
  if (auto e = fetch(&fetched)) return e;
  if (!fetched) return 0;
  return copyAndFree([&] { text = memoContents(fetched, type); }, [&] { return free(&fetched); });
}

// Where a read puts the values of one table; driver_api.h describes the four.
struct RecordBuffers {
  std::byte* values = nullptr;
  DriverFlag* nulls = nullptr;
  std::byte* keys = nullptr;
  DriverFlag* keyNulls = nullptr;
};

struct LookupKey {
  const std::byte* bytes = nullptr;
  const DriverFlag* partNulls = nullptr;
  uint16_t partCount = 0;
  bool first = true;  // Otherwise the next match of the same key is wanted.
};

}  // namespace vr
