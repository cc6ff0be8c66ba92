/*
 * Renders the group tree of a view, either as the bytes the job writes or as a document for
 * browsers. For browsers the job first writes the tree to a file and gives back its path; ToHtml
 * then has the translator convert that file into a second, temporary one and loads the second into
 * a Variant. Both files last only as long as the call. Failures travel back as HRESULTs, and a
 * step runs only when those before it succeeded.
 */
#include "automation/pages/rendered_view.h"

#include <filesystem>

#include "automation/report/job.h"
#include "framework/files/file.h"
#include "model/IPageEngine.h"
#include "output/export/translator.h"

namespace vr {
namespace {

// Removes the file when the call ends.
struct FileOfCall {
  explicit FileOfCall(std::string name) : path(std::move(name)) {}
  FileOfCall(const FileOfCall&) = delete;
  // The overload with an error_code is used because a destructor must not throw; a file that is
  // already gone is no failure here.
  ~FileOfCall() {
    std::error_code ignored;
    std::filesystem::remove(path, ignored);
  }
  const std::string path;
};

PrintExportJob::GroupTreeRequest treeRequest(const GroupPathArgument& root, int32_t firstChild,
                                             int16_t levels, const VARIANT& mostGroups) {
  // The maximum is taken before the cast, since -1 cast directly would become 4294967295 instead
  // of 0. `levels` is cast without such a limit, so -1 asks for 65535 levels.
  return {.root = root.given,
          .firstChild = uint32_t(std::max(firstChild, 0)),
          .levels = uint16_t(levels),
          .mostGroups = mostGroups};
}

}  // namespace

PFOptionTable PageOptionsFor(const PFOptionTable& chosen) {
  PFOptionTable options;
  // The default goes in first, so that a choice of the program, added after it, prevails.
  options.Set(PageOption::ValueFormats, vrAllowComplexFieldFormatting);
  options.Add(chosen);
  return options;
}

Result<Variant> ToHtml(PageExportTranslator& translator, std::string path, VRRenderResultType type,
                       const HtmlConversion& convert) {
  // Takes charge of the source file before anything can fail, so that the early returns below
  // remove it too.
  const FileOfCall source(std::move(path));
  QMFile file;
  if (auto e = file.OpenTemp({}, CFile::modeReadWrite | CFile::shareExclusive, "htm")) return e;
  const FileOfCall document(file.GetPath());
  // The file was opened only to get a name of its own. It was opened for exclusive use, so it must
  // be closed before the converter can write to it by path.
  if (auto e = file.Close()) return e;
  if (const HRESULT h = translator.Load(); failed(h)) return h;
  if (const HRESULT h = convert(source.path, document.path); failed(h)) return h;
  Variant bytes;
  if (const HRESULT h = PrintExportJob::LoadFileIntoVariant(document.path, &bytes, VarType(type)); failed(h))
    return h;
  return bytes;
}

Result<Variant> RenderedView::RenderTotallerETF(Idle, const GroupPathArgument& root, int32_t firstChild,
                                                int16_t levels, const VARIANT& mostGroups,
                                                VRRenderResultType) {
  Variant bytes;
  const HRESULT status = jobOf(*this).RenderTotallerETF(
      view(), /*selection=*/"", treeRequest(root, firstChild, levels, mostGroups), &bytes, IPageEngine::iid);
  if (failed(status)) return status;
  return bytes;
}

Result<Variant> RenderedView::RenderTotallerHTML(Idle, const GroupPathArgument& root, int32_t firstChild,
                                                 int16_t levels, const VARIANT& mostGroups,
                                                 const GroupPathArgument& open, bool links,
                                                 const std::string& baseUrl, VRRenderResultType type) {
  const ViewContext shown = view();
  std::string tree;
  const HRESULT status = jobOf(*this).RenderTotallerHTML(
      &shown, treeRequest(root, firstChild, levels, mostGroups), tree, IPageEngine::iid);
  if (failed(status)) return status;
  // `tree` holds the path of a file, not the tree itself. The job was given the root as the
  // client's VARIANT, while the translator needs the paths parsed from the arguments.
  return ToHtml(translator(), std::move(tree), type, [&](const std::string& from, const std::string& to) {
    return translator().ConvertTotaller({from, to, baseUrl, links}, root.path, open.path);
  });
}

}  // namespace vr
