/*
 * Drives a library, loaded at run time, that writes HTML for viewers. Load binds its entries and
 * starts it, the two conversions fill in the options for a page or a tree, and convert runs one
 * sequence of init, format and term for each call. Before a Load that succeeded in starting the
 * library, and after Unload, conversions answer E_FAIL.
 */
#include "output/export/translator.h"

#include "framework/app/system.h"
#include "platform/base/enum_value.h"
#include "platform/system/file.h"

namespace vr {

std::string GroupPathText(const GroupPath& path) {
  std::string text;
  // Entries 2 and 5 with a count of 2 give "2-5"; a count of 0 gives an empty text.
  for (uint16_t level = 0; level < path.count; ++level)
    text += (level ? "-" : "") + std::to_string(path.entry[level]);
  return text;
}

HRESULT PageExportTranslator::Load() {
  if (library_) return S_OK;
  Library library(name_);
  if (!library) return E_FAIL;
  const Entries entries{
      library.entry<exEntry::EXInitialize>("EXInitialize"),
      library.entry<exEntry::EXTerminate>("EXTerminate"),
      library.entry<exEntry::EXInitPageExport>("EXInitPageExport"),
      library.entry<exEntry::EXTermPageExport>("EXTermPageExport"),
      library.entry<exEntry::EXFormatPage>("EXFormatPage"),
  };
  const bool isComplete = entries.initialize && entries.terminate && entries.initPageExport &&
                          entries.termPageExport && entries.formatPage;
  // The members are set only when all five entries exist and the library accepts the version.
  // Otherwise entries_ stays null, and convert refuses to work.
  if (isComplete && entries.initialize(kTranslatorVersion) == 0) {
    library_ = std::move(library);
    entries_ = entries;
  }
  imageFolder_ = QMReadMachineString("VRImage", "VRImagePath", temporaryFolder());
  return S_OK;
}

void PageExportTranslator::Unload() {
  if (!library_) return;
  // The library must still be loaded for this call. The pointers are cleared before it goes, so
  // none is left that leads into unloaded code.
  entries_.terminate();
  entries_ = {};
  library_ = {};
}

HRESULT PageExportTranslator::ConvertPage(const Conversion& conversion, const GroupPath& group,
                                          VRHTMLPageStyle style, VRHTMLToolbarStyle toolbar) {
  // The style is checked only when links are wanted, because linkStyle is derived from it. Without
  // links that stays kNoLinks.
  if (conversion.links && !isKnownValue(style)) return E_FAIL;
  const bool hasToolbar =
      style == vrToolbarPageStyle || style == vrToolbarAtTopPageStyle || style == vrToolbarAtBottomPageStyle;
  TranslatorOptions options;
  options.links = conversion.links;
  if (conversion.links) options.linkStyle = style == vrFramePageStyle ? kLinksWithinFrames : kLinksOfPage;
  options.imageFolder = imageFolder_.c_str();
  options.pageStyle = uint16_t(style);
  // `&` binds tighter than `&&`: this tests the refresh bit, and only for the three styles with a
  // toolbar.
  options.toolbar = hasToolbar && toolbar & vrToolbarRefreshButton;
  return convert(conversion, kPageSource, group, options);
}

HRESULT PageExportTranslator::ConvertTotaller(const Conversion& conversion, const GroupPath&,
                                              const GroupPath& open) {
  // Kept in a member because the options hold only a pointer, which is good until openPath_ is
  // assigned again.
  openPath_ = GroupPathText(open);
  TranslatorOptions options;
  options.links = conversion.links;
  options.openPath = openPath_.c_str();
  if (conversion.links) {
    options.linkStyle = kLinksOfTree;
    options.linkTarget = "_parent";
    options.pageFrame = "VantrelViewerPageFrame";
  }
  return convert(conversion, kTreeSource, open, options);
}

HRESULT PageExportTranslator::convert(const Conversion& conversion, uint16_t kind, const GroupPath& group,
                                      const TranslatorOptions& options) {
  // The entries are set together or not at all, so testing one of them is enough.
  if (!entries_.initPageExport) return E_FAIL;
  const std::string groupPath = GroupPathText(group);
  const TranslatorSource source{.fileName = conversion.inputFile.c_str(),
                                .baseUrl = conversion.baseUrl.c_str(),
                                .groupPath = groupPath.c_str(),
                                .kind = kind};
  const TranslatorOutput output{.fileName = conversion.outputFile.c_str()};
  void* handle = nullptr;
  // When this fails, there is no export to end, so EXTermPageExport is not called.
  if (entries_.initPageExport(kTranslatorVersion, &source, nullptr, &options, nullptr, &output, &handle))
    return E_FAIL;
  // The result waits until the handle has been given back, which must happen after a failure too.
  // What EXTermPageExport answers does not count.
  const int32_t failure = entries_.formatPage(handle);
  entries_.termPageExport(handle, 0);
  return failure ? E_FAIL : S_OK;
}

}  // namespace vr
