// Loads the chart engine's library and that of its dialogs, and calls their entries. Each has a function of
// its name here:
//
//   if (chartBridge::DrawBegin(drawing)) return false;
//
// The table of entries in chart_engine_api.h says what they take. A call holds the lock of its library.
// Without the library, or when that lacks the entry, it does nothing and answers missingChartEntry.
#pragma once
#include "charts/interface/chart_engine_api.h"
#include "framework/app/lock.h"

namespace vr::chartBridge {

// ---- Life. Both libraries are looked for in the folder "DLLPath" of the chart settings, then by their
// names. They answer whether the library can be used. An engine that could not be loaded is not tried again
// before it was unloaded.
bool LoadChartEngine();
bool LoadChartDialogs();
// While there is an EngineUse, the engine stays.
void UnloadChartEngine();
void UnloadChartDialogs();

// Whoever keeps graphs has one, since they lead into the library.
class EngineUse {
 public:
  EngineUse();
  ~EngineUse();
  EngineUse(const EngineUse&) = delete;
};

// ---- Entries
enum class Entry : uint8_t {
#define VR_CHART_ENTRY_NUMBER(Answer, name, ...) name,
  VR_CHART_ENGINE_ENTRIES(VR_CHART_ENTRY_NUMBER) VR_CHART_UNUSED_ENTRIES(VR_CHART_ENTRY_NUMBER)
      VR_CHART_DIALOG_ENTRIES(VR_CHART_ENTRY_NUMBER)
#undef VR_CHART_ENTRY_NUMBER
};

// The address of an entry, with the lock of its library. Null if there is none.
class FoundEntry {
 public:
  explicit FoundEntry(Entry);
  void* address() const { return address_; }

 private:
  QMConditionalLock lock_;
  void* address_;
};

template <Entry entry, class Signature>
struct Forwarder;
template <Entry entry, class Answer, class... Parameters>
struct Forwarder<entry, Answer(Parameters...)> {
  Answer operator()(Parameters... parameters) const {
    const FoundEntry found(entry);
    auto* call = reinterpret_cast<Answer (*)(Parameters...)>(found.address());
    return call ? call(parameters...) : missingChartEntry<Answer>();
  }
};

// The signature of an entry that takes so many words.
template <class Answer, int words, class... Words>
struct TakingWords : TakingWords<Answer, words - 1, Words..., intptr_t> {};
template <class Answer, class... Words>
struct TakingWords<Answer, 0, Words...> {
  using Signature = Answer(Words...);
};

#define VR_CHART_FORWARDER(Answer, name, ...) \
  inline constexpr Forwarder<Entry::name, Answer(__VA_ARGS__)> name{};
#define VR_CHART_WORDS_FORWARDER(Answer, name, words) \
  inline constexpr Forwarder<Entry::name, TakingWords<Answer, words>::Signature> name{};
VR_CHART_ENGINE_ENTRIES(VR_CHART_FORWARDER)
VR_CHART_UNUSED_ENTRIES(VR_CHART_WORDS_FORWARDER)
VR_CHART_DIALOG_ENTRIES(VR_CHART_FORWARDER)
#undef VR_CHART_FORWARDER
#undef VR_CHART_WORDS_FORWARDER

}  // namespace vr::chartBridge
