// Start and stop, memory, shapes and colours.
#include "plugins/text/vrpaig80/exports.h"

namespace vr::textEngine {

// ---- Start and stop. Memory comes from the process, so there is nothing to set up or to free.

void pgMemStartup(EngineMemoryGlobals*, int32_t) {}
void pgMemShutdown(EngineMemoryGlobals*) {}
void pgShutdown(EngineGlobals*) {}

void pgInit(EngineGlobals* globals, EngineMemoryGlobals*) {
  constexpr EngineColor kWhite{0xFFFFFF};
  globals->keys = kEngineKeys;
  // The size has its whole points in the upper 16 bits, so 10 points are 655360.
  globals->defaultStyle.size = 10 << 16;  // 10 points
  globals->defaultStyle.backColour = globals->backColour = kWhite;
}

// ---- Memory

void* UseMemory(EngineMemory* memory) {
  // The pointer leads into the block itself and is good until the block is filled again or
  // disposed of.
  return memory ? memory->records : nullptr;
}
void UnuseMemory(EngineMemory*) {}  // It does not move.

void DisposeMemory(EngineMemory* memory) {
  // The cast is needed so that the block's own bytes are freed too. Only blocks made as
  // MemoryBlock may come here; null does nothing.
  delete static_cast<MemoryBlock*>(memory);
}

int32_t GetMemorySize(EngineMemory* memory) {
  // This counts records, not bytes: after pgGetTabList it is the number of tabs.
  return memory ? memory->count : 0;
}

EngineMemory* HandleToMemory(EngineMemoryGlobals*, const EngineBytes* bytes, int32_t) {
  return answer([&]() -> EngineMemory* {
    auto block = std::make_unique<MemoryBlock>();
    // The block holds a copy, so the caller's bytes need not outlast the call.
    block->hold(bytes->data, size_t(bytes->size));
    return block.release();
  });
}

EngineMemory* pgAllocateNewRef(EngineMemoryGlobals*, int32_t, int32_t, int32_t, int32_t) {
  return answer([]() -> EngineMemory* { return new MemoryBlock; });
}

void pgBlockMove(const void* source, void* target, int32_t bytes) {
  // Source and target may overlap.
  std::memmove(target, source, size_t(bytes));
}

// ---- Shapes and colours

EngineShape* pgRectToShape(EngineMemoryGlobals*, const EngineRect* area) {
  // The shape keeps a copy of the rectangle, and the caller frees it with pgDisposeShape.
  return answer([&] { return new EngineShape{*area}; });
}
void pgDisposeShape(EngineShape* shape) {
  delete shape;
}

// The two types order their edges differently: left 1, top 2, right 3, bottom 4 is written as 2,
// 1, 4, 3.
void RectToRectangle(const Rect* from, EngineRect* to) {
  *to = {from->top, from->left, from->bottom, from->right};
}
void RectangleToRect(const EngineRect* from, int32_t, Rect* to) {
  *to = {from->left, from->top, from->right, from->bottom};
}
void pgScaleRectToRect(const EngineScale* scale, const EngineRect* from, EngineRect* to, int32_t) {
  *to = scaled(*from, *scale);
}

void pgColorToOS(const EngineColor* from, Color* to) {
  *to = Color(from->value);
}
void pgOSToPgColor(Color from, EngineColor* to) {
  to->value = uint32_t(from);
}

}  // namespace vr::textEngine
