// The library "hovmir32" turns a page, or the tree of a report's groups, into HTML for a viewer.
//
//   EXInitialize -> EXInitPageExport -> EXFormatPage -> EXTermPageExport -> ... -> EXTerminate
//
// Each entry answers 0 when it succeeded.
#pragma once
#include <cstdint>

namespace vr {

inline constexpr uint32_t kTranslatorVersion = 256;

enum TranslatorSourceKind : uint16_t { kPageSource, kTreeSource };

// How links open the views that they lead to. Our library does not ask for it.
enum TranslatorLinkStyle : uint16_t {
  kLinksOfPage = 1,
  kLinksOfTree = 3,
  kLinksWithinFrames = 4,
  kNoLinks = 5,
};

struct TranslatorSource {
  uint32_t size = sizeof(TranslatorSource);
  const char* fileName;  // the stream of the page or of the tree
  const char* baseUrl;
  const char* groupPath;  // "2-5": the group that the view shows; of a tree, the one that is open
  uint16_t kind;          // a TranslatorSourceKind
};

struct TranslatorOutput {
  uint32_t size = sizeof(TranslatorOutput);
  const char* fileName;
};

struct TranslatorOptions {
  uint32_t size = sizeof(TranslatorOptions);
  int32_t links = 0;                 // 1: groups, subreports and pages lead on to baseUrl
  const char* linkTarget = nullptr;  // the frame for what is neither a page nor within the same frame
  uint16_t linkStyle = kNoLinks;
  // For pictures that do not lie within the document. Those of our library all do.
  const char* imageFolder = nullptr;
  uint16_t pageStyle = 0;           // of a page: a VRHTMLPageStyle
  int32_t toolbar = 0;              // of a page: 1 adds a way to fetch it anew
  const char* openPath = nullptr;   // of a tree
  const char* pageFrame = nullptr;  // of a tree: the frame that shows pages
};

namespace exEntry {
using EXInitialize = int32_t(uint32_t version);
using EXTerminate = void();
using EXInitPageExport = int32_t(uint32_t version, const TranslatorSource*, void* reserved1,
                                 const TranslatorOptions*, void* reserved2, const TranslatorOutput*,
                                 void** handle);
using EXFormatPage = int32_t(void* handle);
using EXTermPageExport = int32_t(void* handle, uint32_t reserved);
}  // namespace exEntry

}  // namespace vr
