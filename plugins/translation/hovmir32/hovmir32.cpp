// The library's entries, as output/export/translator_api.h describes them. A handle is a TranslationRequest.
#include <cstring>
#include <memory>

#include "platform/system/file.h"
#include "plugins/export/common/html/html_text.h"
#include "plugins/translation/hovmir32/documents.h"

using namespace vr;

namespace {

enum : int32_t { kDone = 0, kFailed = 1 };

// A copy of a caller's block. Members that the shorter block of an older caller lacks are 0, as if not asked
// for.
template <class T>
T completed(const T* block) {
  // Starts with zeros, which is what a null block leaves. The size that the caller put in its
  // block limits the copy, and a block longer than T is cut to what T knows.
  T whole{};
  if (block) std::memcpy(static_cast<void*>(&whole), block, std::min<size_t>(block->size, sizeof whole));
  return whole;
}

std::string textOf(const char* text) {
  return text ? text : "";
}

std::string bytesOf(const std::string& path) {
  CFile file(path, CFile::modeRead | CFile::shareDenyNone);
  std::string bytes(file.GetLength(), 0);
  // Cuts the buffer down to what was really read.
  bytes.resize(file.Read(bytes.data(), bytes.size()));
  return bytes;
}

// The input is read and the document finished before the output is replaced, so input that can't
// be parsed leaves an existing output file as it was.
int32_t translate(const TranslationRequest& request) {
  const std::string input = bytesOf(request.inputFile);
  std::string document;
  if (request.kind == kTreeSource) {
    GroupTree tree;
    if (ReadGroupTree(input, tree)) return kFailed;
    document = treeDocument(tree, request);
  } else {
    PageContent page;
    if (readPage(input, page)) return kFailed;
    document = pageDocument(page, request);
  }
  replaceFile(request.outputFile, document);
  return kDone;
}

// Exceptions must not leave through the C entries, so each one becomes kFailed.
template <class F>
int32_t answer(F work) noexcept {
  try {
    return work();
  } catch (...) {
    return kFailed;
  }
}

}  // namespace

extern "C" {

int32_t EXInitialize(uint32_t version) {
  return version == kTranslatorVersion ? kDone : kFailed;
}

void EXTerminate() {}

int32_t EXInitPageExport(uint32_t, const TranslatorSource* source, void*, const TranslatorOptions* options,
                         void*, const TranslatorOutput* output, void** handle) {
  return answer([&]() -> int32_t {
    const TranslatorSource from = completed(source);
    const TranslatorOptions how = completed(options);
    const TranslatorOutput to = completed(output);
    // A missing source or output block has no file name after completed() and is refused here;
    // missing options just mean that nothing is asked for. On failure the handle is not written.
    if (!handle || !from.fileName || !to.fileName || from.kind > kTreeSource) return kFailed;
    *handle = new TranslationRequest{.inputFile = from.fileName,
                                     .outputFile = to.fileName,
                                     .baseUrl = textOf(from.baseUrl),
                                     .group = textOf(from.groupPath),
                                     .kind = from.kind,
                                     .links = how.links != 0,
                                     .toolbar = how.toolbar != 0,
                                     .linkTarget = textOf(how.linkTarget),
                                     .openPath = textOf(how.openPath),
                                     .pageFrame = textOf(how.pageFrame),
                                     .pageStyle = how.pageStyle};
    return kDone;
  });
}

// The request is only read, so one handle can be translated repeatedly.
int32_t EXFormatPage(void* handle) {
  return answer(
      [&] { return handle ? translate(*static_cast<TranslationRequest*>(handle)) : int32_t(kFailed); });
}

// Ends the ownership that EXInitPageExport gave to the caller: the handle must not be used again.
// Null is allowed, as delete ignores it.
int32_t EXTermPageExport(void* handle, uint32_t) {
  delete static_cast<TranslationRequest*>(handle);
  return kDone;
}
}
