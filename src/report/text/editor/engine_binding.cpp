#include "report/text/editor/engine_binding.h"

#include "framework/draw/draw_context.h"
#include "platform/draw/dc.h"
#include "platform/draw/line_wrap.h"
#include "report/text/editor/display_context.h"
#include "report/text/editor/engine_formats.h"
#include "report/text/field_element.h"

namespace vr {
namespace {

QMCriticalSection& engineSection() {
  static auto& section = *new QMCriticalSection;  // Texts may outlive static objects.
  return section;
}

std::unique_ptr<RDPaigeBinding>& binding() {
  static auto& loaded = *new std::unique_ptr<RDPaigeBinding>;  // At exit the application has unloaded it.
  return loaded;
}

std::atomic<int32_t> engineUses = 0;

}  // namespace

EngineLock::EngineLock() : QMConditionalLock(engineSection()) {}

EngineUse::EngineUse() {
  ++engineUses;
}
EngineUse::~EngineUse() {
  --engineUses;
}

// ---- Life

bool IsEngineLoaded() {
  return binding() && binding()->IsLoaded();
}

bool LoadEngine(const FontKey* defaultFont) {
  const EngineLock lock;
  if (IsEngineLoaded()) return true;
  binding() = std::make_unique<RDPaigeBinding>();
  if (binding()->Load()) {
    binding() = nullptr;
    return false;
  }
  EngineGlobals& globals = binding()->globals;
  pgMemStartup(&globals.memory, 0);
  pgInit(&globals, &globals.memory);
  globals.defaultTabWidth = QMDisplayDC().GetScaler().ToDeviceWidth(kDefaultTabWidth);
  if (defaultFont) setDefaultFont(globals, *defaultFont);
  return true;
}

bool UnloadEngine() {
  const EngineLock lock;
  binding() = nullptr;
  return true;
}

EngineGlobals* GetEngineGlobals(const FontKey* defaultFont) {
  const EngineLock lock;
  return LoadEngine(defaultFont) ? &binding()->globals : nullptr;
}

void ShutdownEngine() {
  const EngineLock lock;
  if (!IsEngineLoaded() || engineUses) return;
  EngineGlobals& globals = binding()->globals;
  pgShutdown(&globals);
  pgMemShutdown(&globals.memory);
  UnloadEngine();
}

void* ResolveEntry(LibraryFunction RDPaigeBinding::*entry) {
  return IsEngineLoaded() || LoadEngine() ? ((*binding()).*entry).Find() : nullptr;
}

// ---- Embeds

void ReleaseField(EngineEmbed& embed) {
  if (auto* field = static_cast<RDFieldElement*>(std::exchange(embed.element, nullptr))) field->Release();
}

int32_t EmbedCallback(EngineDocument* document, EngineEmbed* embed, int32_t first, EngineEmbedCommand command,
                      int32_t second, EngineRect* bounds, int32_t third) {
  const EngineLock lock;
  auto* field = static_cast<RDFieldElement*>(embed->element);
  if (command == EngineEmbedCommand::Draw) {
    const UsedMemory<EngineDocRecord> record(document);
    CDC* context = CDC::from(record->drawingContext);
    if (context && field)
      static_cast<void>(guarded([&] { return field->DrawInEditor(*context, rectOf(*bounds)); }));
    return 0;
  }
  if (command == EngineEmbedCommand::Dispose) ReleaseField(*embed);
  return pgDefaultEmbedCallback(document, embed, first, command, second, bounds, third);
}

}  // namespace vr
