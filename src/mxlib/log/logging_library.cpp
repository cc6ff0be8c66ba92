/*
 * Resolves a library's entry points by name and calls them in the two forms that the interface
 * allows, with separate arguments or with finished text. The pointers are filled while an
 * SLoggingDLL is constructed; IsLoaded decides whether they suffice, and must be true before Init,
 * the event calls and Term. reportUnless passes refusals to the SEventSource, which opens the
 * event log anew for each report.
 */
#include "mxlib/log/logging_library.h"

#include "mxlib/log/assertion.h"
#include "mxlib/log/log.h"

namespace vr {
namespace {

// The pointers borrow from `arguments`, which must outlive the result unchanged.
std::vector<const char*> textsOf(const MXArray<SString>& arguments) {
  std::vector<const char*> texts;
  for (auto& argument : arguments) texts.push_back(argument.c_str());
  return texts;
}

int sendText(const SLogEvent& event, logging_api::Error2* asText) {
  SString text = SLog::FormatMessage(event.messageId, event.arguments);
  return asText(event.type, event.category, event.messageId, text.c_str());
}

}  // namespace

void SEventSource::Report(EventType type, mxmessage::Id messageId, const MXArray<SString>& arguments) const {
  SEventLog log;
  if (log.Open(serverName, name)) log.Report(type, textsOf(arguments), kLoggerCategory, messageId);
  log.Close();
}

template <class Entry>
Entry* SLoggingDLL::entry(const char* name) const {
  try {
    return reinterpret_cast<Entry*>(library_.GetFunction(name));
  } catch (const CSharedLibraryException&) {
    return nullptr;
  }
}

// The pointers' initialisers in the class call entry(), which uses `library_`, so that member must
// stay declared before them.
SLoggingDLL::SLoggingDLL(const SString& path, SEventSource source)
    : source_(std::move(source)), library_(path) {
  if (!IsLoaded()) source_.Report(EVENTLOG_ERROR_TYPE, mxmessage::loggingEntryMissing, {path});
}

SLoggingDLL::~SLoggingDLL() {
  // Term is not called here: the owner does that first for a library whose Init succeeded.
  library_.FreeLibrary();
}

bool SLoggingDLL::IsLoaded() const {
  return pf_GetDLLVersion && pf_Init && pf_Term && (pf_Error || pf_Error2 || pf_Audit || pf_Audit2);
}

bool SLoggingDLL::Init(bool initFlag, const SString& modulePath) const {
  return reportUnless(pf_Init(initFlag, modulePath.c_str(), 0), mxmessage::loggingLibraryNotLoaded);
}

void SLoggingDLL::Error(const SLogEvent& event) const {
  SAssert(pf_Error || pf_Error2, "pf_Error || pf_Error2", "Error interfaces of logging DLL is NULL\n");
  // A refusal of these two messages is not reported, as sendText is called without reportUnless.
  if (event.messageId != mxmessage::assertionFailed && event.messageId != mxmessage::debugTrace)
    send(event, pf_Error, pf_Error2);
  else if (pf_Error2 && !GetName().find("bxlogger").isAtEnd())
    sendText(event, pf_Error2);
}

void SLoggingDLL::Audit(const SLogEvent& event) const {
  SAssert(pf_Audit || pf_Audit2, "pf_Audit || pf_Audit2", "Audit interfaces of logging DLL is NULL\n");
  send(event, pf_Audit, pf_Audit2);
}

void SLoggingDLL::Term() const {
  reportUnless(pf_Term(), mxmessage::loggingLibraryNotClosed);
}

void SLoggingDLL::send(const SLogEvent& event, logging_api::Error* withArguments,
                       logging_api::Error2* asText) const {
  // A library with both forms gets the event twice, once in each, and each answer is judged by
  // itself.
  if (withArguments) {
    std::vector<const char*> texts = textsOf(event.arguments);
    reportUnless(
        withArguments(event.type, event.category, event.messageId, uint32_t(texts.size()), texts.data()),
        mxmessage::loggingFailed);
  }
  if (asText) reportUnless(sendText(event, asText), mxmessage::loggingFailed);
}

bool SLoggingDLL::reportUnless(bool succeeded, mxmessage::Id messageId) const {
  if (!succeeded) source_.Report(EVENTLOG_WARNING_TYPE, messageId, {GetName()});
  return succeeded;
}

}  // namespace vr
