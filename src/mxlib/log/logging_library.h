// One logging library with its entry points. What it refuses is reported to the event log; what it throws
// reaches the caller.
#pragma once
#include "mxlib/log/event_log.h"
#include "mxlib/log/logging_api.h"
#include "mxlib/system/shared_library.h"
#include "mxlib/text/containers.h"

namespace vr {

struct SLogEvent {
  uint16_t type, category;
  uint32_t messageId;
  MXArray<SString> arguments;
};

// The name under which the logger reports its own trouble to the event log.
struct SEventSource {
  SString serverName, name;
  void Report(EventType, mxmessage::Id, const MXArray<SString>& arguments = {}) const;
};

class SLoggingDLL {
 public:
  SLoggingDLL(const SString& path, SEventSource);  // Throws CSharedLibraryException if it cannot be loaded.
  ~SLoggingDLL();
  SLoggingDLL(const SLoggingDLL&) = delete;

  const SString& GetName() const { return library_.GetName(); }
  // Whether the library has the entries that it needs. Without them nothing below may be called.
  bool IsLoaded() const;

  bool Init(bool initFlag, const SString& modulePath) const;
  // Assertions and traces reach only a library whose path contains "bxlogger", and only as texts.
  void Error(const SLogEvent&) const;
  void Audit(const SLogEvent&) const;
  void Term() const;

 private:
  template <class Entry>
  Entry* entry(const char* name) const;
  void send(const SLogEvent&, logging_api::Error* withArguments, logging_api::Error2* asText) const;
  bool reportUnless(bool succeeded, mxmessage::Id) const;

  SEventSource source_;
  CSharedLibrary library_;
  logging_api::GetDLLVersion* pf_GetDLLVersion = entry<logging_api::GetDLLVersion>("GetDLLVersion");
  logging_api::Init* pf_Init = entry<logging_api::Init>("Init");
  logging_api::Error* pf_Error = entry<logging_api::Error>("Error");
  logging_api::Error2* pf_Error2 = entry<logging_api::Error2>("Error2");
  logging_api::Audit* pf_Audit = entry<logging_api::Audit>("Audit");
  logging_api::Audit2* pf_Audit2 = entry<logging_api::Audit2>("Audit2");
  logging_api::Term* pf_Term = entry<logging_api::Term>("Term");
};

}  // namespace vr
