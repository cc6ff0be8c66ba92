#pragma once
#include "framework/objects/record_form.h"

namespace vr {

// An empty text is stored as one that is missing.
inline ErrorCode transferOptional(FieldSink& sink, std::string& text) {
  std::optional<std::string> stored;
  if (!text.empty()) stored = text;
  if (auto e = sink.OptionalText(stored)) return e;
  text = stored.value_or("");
  return 0;
}

}  // namespace vr
