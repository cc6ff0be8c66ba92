// Declares the entries for the files that define them: a definition with other parameters does not compile as
// one. A parameter without a name gets the same value in every call, or makes no difference; engine_api.h
// lists all of them.
#pragma once
#include "plugins/text/vrpaig80/document.h"
#include "report/text/editor/engine_api.h"

namespace vr::textEngine {

#define VR_DECLARE_EXPORT(Result, name, ...) \
  extern "C" __attribute__((visibility("default"))) Result name(__VA_ARGS__);
VR_TEXT_ENGINE_ENTRIES(VR_DECLARE_EXPORT)
#undef VR_DECLARE_EXPORT

// Runs the body of an entry. When it throws, the entry answers 0.
template <class Body>
auto answer(Body body) noexcept -> decltype(body()) {
  try {
    return body();
  } catch (...) {
    return decltype(body())();
  }
}

// Changes a document, and shows that if the entry shall draw.
template <class Edit>
void change(EngineDocument* reference, int32_t draw, Edit edit) noexcept {
  answer([&] {
    Document& document = Document::from(reference);
    edit(document);
    if (draw) document.redraw();
  });
}

// Records that the caller reads and frees.
struct MemoryBlock : EngineMemory {
  MemoryBlock() : EngineMemory{} {}
  MemoryBlock(const MemoryBlock&) = delete;
  template <class Record>
  void hold(const Record* all, size_t number) {
    bytes.assign(reinterpret_cast<const char*>(all), number * sizeof(Record));
    records = bytes.data();
    count = int32_t(number);
  }

 private:
  std::string bytes;
};

Range rangeOf(const Document&, const EngineRange*);  // of null: the selection

}  // namespace vr::textEngine
