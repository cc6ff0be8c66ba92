// How our export libraries fail: they throw, and the entry that was called answers the code. KOMGetErrorText
// then tells the text.
#pragma once
#include <stdexcept>
#include <string>

#include "framework/app/message.h"
#include "output/export/export_api.h"
#include "text_ids.h"

namespace vr {

struct ExportFailure : std::runtime_error {
  explicit ExportFailure(ExportCode);  // with the code's own text, "Disk full."
  explicit ExportFailure(const std::string& text) : runtime_error(text), code(kExportFailed) {}
  // The text is one of the resources, filled with the arguments.
  explicit ExportFailure(uint32_t textId, MessageArguments arguments)
      : ExportFailure(formatMessage(textId, arguments).value_or("")) {}

  ExportCode code;
};

// Throws unless a callback of the engine succeeded.
inline void expectDone(int32_t code) {
  if (code != kExportDone) throw ExportFailure(ExportCode(code));
}

// Runs the body of an entry, and answers kExportDone unless it throws. The text is set when it does.
template <class Body>
int32_t answerEntry(std::string& errorText, Body body) noexcept {
  try {
    body();
    return kExportDone;
  } catch (const std::bad_alloc&) {
    return kExportNoMemory;
  } catch (const ExportFailure& failure) {
    errorText = failure.what();
    return failure.code;
  } catch (const std::exception& exception) {
    errorText = exception.what();
    return kExportFailed;
  } catch (...) {
    return kExportFailed;
  }
}

}  // namespace vr
