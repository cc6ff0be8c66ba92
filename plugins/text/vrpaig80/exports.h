// Declares the entries for the files that define them: a definition with other parameters does not compile as
// one.
#pragma once
#include "report/text/editor/engine_api.h"

namespace vr::textEngine {

#define VR_DECLARE_EXPORT(Result, name, ...) \
  extern "C" __attribute__((visibility("default"))) Result name(__VA_ARGS__);
VR_TEXT_ENGINE_ENTRIES(VR_DECLARE_EXPORT)
#undef VR_DECLARE_EXPORT

}  // namespace vr::textEngine
