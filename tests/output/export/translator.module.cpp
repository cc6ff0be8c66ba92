// Writes what it is asked into the output file, as the test's file says: it fails where that says so.
#include <fstream>
#include <string>

#include "output/export/translator_api.h"

using namespace vr;

namespace {

struct Export {
  std::string input, output, text;
};
// One log for the whole module, which nothing here clears. A refused export leaves no trace in it,
// because EXInitPageExport writes nothing to it.
std::string calls;

// A null pointer shows as "-", which tells it from an empty text.
std::string shown(const char* text) {
  return text ? text : "-";
}

std::string contentOf(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

extern "C" {
// The pointer leads into the log, so copy the text before a further call appends to it.
const char* Calls() {
  return calls.c_str();
}

int32_t EXInitialize(uint32_t version) {
  calls += "begin" + std::to_string(version) + ' ';
  return 0;
}
void EXTerminate() {
  calls += "end ";
}

int32_t EXInitPageExport(uint32_t, const TranslatorSource* source, void*, const TranslatorOptions* options,
                         void*, const TranslatorOutput* output, void** handle) {
  // The input's content picks the outcome. "refused" fails here, before a handle exists, so there
  // is nothing to close.
  if (contentOf(source->fileName) == "refused") return 1;
  std::string text = source->kind == kTreeSource ? "tree" : "page";
  text += " of " + shown(source->groupPath) + " at " + shown(source->baseUrl);
  text += " links" + std::to_string(options->links) + " style" + std::to_string(options->linkStyle);
  text += " target " + shown(options->linkTarget) + " frame " + shown(options->pageFrame);
  text += " open " + shown(options->openPath) + " images " + shown(options->imageFolder);
  text += " look" + std::to_string(options->pageStyle) + " toolbar" + std::to_string(options->toolbar);
  *handle = new Export{source->fileName, output->fileName, text};
  return 0;
}
int32_t EXFormatPage(void* handle) {
  const Export& job = *static_cast<Export*>(handle);
  std::ofstream(job.output) << job.text;
  // The comparison is the status: 1, a failure, for "damaged", otherwise 0. The output has been
  // written by then in both cases.
  return contentOf(job.input) == "damaged";
}
// Frees the job that EXInitPageExport made, so the handle is dead afterwards. It returns 1, with
// which the conversions in the test still succeed.
int32_t EXTermPageExport(void* handle, uint32_t) {
  calls += "closed ";
  delete static_cast<Export*>(handle);
  return 1;
}
}
