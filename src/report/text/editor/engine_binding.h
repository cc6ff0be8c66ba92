// Loads the library of the text editor and calls its entries. Each has a function of its name here:
//
//   EngineLock lock;
//   const int32_t characters = pgTextSize(document);
//
// The first call loads the library. Without it, or when it lacks the entry, a call answers 0 and does
// nothing.
#pragma once
#include "framework/app/library.h"
#include "framework/app/lock.h"
#include "framework/draw/font_key.h"
#include "report/text/editor/engine_api.h"

namespace vr {

// Whoever calls an entry, or uses the globals, holds this lock for the whole operation. The same thread can
// take it again.
class EngineLock : public QMConditionalLock {
 public:
  EngineLock();
};

// ---- Life. A load that fails is tried again by the next call.
// Loads the library and starts it with the default font of new texts. Once it is loaded, the font counts no
// more.
bool LoadEngine(const FontKey* defaultFont = nullptr);
bool IsEngineLoaded();
bool UnloadEngine();
EngineGlobals* GetEngineGlobals(const FontKey* defaultFont = nullptr);  // Loads it; null on failure.
// Called when the last application object goes. While there is an EngineUse, the library stays.
void ShutdownEngine();

// Whoever keeps references of the engine has one, since they lead into the library.
class EngineUse {
 public:
  EngineUse();
  ~EngineUse();
  EngineUse(const EngineUse&) = delete;
};

// ---- Entries
class RDPaigeBinding : public QMLibrary {
 public:
  RDPaigeBinding() : QMLibrary("vrpaig80.dll") {}
#define VR_ENGINE_SLOT(Result, name, ...) LibraryFunction name{*this, #name};
  VR_TEXT_ENGINE_ENTRIES(VR_ENGINE_SLOT)
#undef VR_ENGINE_SLOT
  EngineGlobals globals{};
};

void* ResolveEntry(LibraryFunction RDPaigeBinding::*);  // Loads the library; null if there is no such entry.

template <LibraryFunction RDPaigeBinding::*slot, class Signature>
struct EngineEntry;
template <LibraryFunction RDPaigeBinding::*slot, class Result, class... Parameters>
struct EngineEntry<slot, Result(Parameters...)> {
  Result operator()(Parameters... parameters) const {
    auto* entry = reinterpret_cast<Result (*)(Parameters...)>(ResolveEntry(slot));
    return entry ? entry(parameters...) : Result();
  }
};
#define VR_ENGINE_WRAPPER(Result, name, ...) \
  inline constexpr EngineEntry<&RDPaigeBinding::name, Result(__VA_ARGS__)> name{};
VR_TEXT_ENGINE_ENTRIES(VR_ENGINE_WRAPPER)
#undef VR_ENGINE_WRAPPER

// ---- Scopes
// The record or the records behind a reference, for as long as it lives. False if there are none.
template <class Record>
class UsedMemory {
 public:
  explicit UsedMemory(EngineMemory* reference)
      : reference_(reference), records_(reference ? static_cast<Record*>(UseMemory(reference)) : nullptr) {}
  ~UsedMemory() {
    if (reference_) UnuseMemory(reference_);
  }
  UsedMemory(const UsedMemory&) = delete;
  explicit operator bool() const { return records_ != nullptr; }
  Record* operator->() const { return records_; }
  Record* get() const { return records_; }

 private:
  EngineMemory* const reference_;
  Record* const records_;
};

// Selects a range, and in the end what was selected before. Draws nothing.
class SelectedForNow {
 public:
  SelectedForNow(EngineDocument* document, EngineRange range) : document_(document) {
    pgGetSelection(document, &before_.begin, &before_.end);
    pgSetSelection(document, range.begin, range.end, 0, 0);
  }
  ~SelectedForNow() { pgSetSelection(document_, before_.begin, before_.end, 0, 0); }
  SelectedForNow(const SelectedForNow&) = delete;

 private:
  EngineDocument* const document_;
  EngineRange before_{};
};

// The callback of all embeds: draws their fields, and releases them.
EngineEmbedCallback EmbedCallback;
void ReleaseField(EngineEmbed&);  // The embed may have no field.

}  // namespace vr
