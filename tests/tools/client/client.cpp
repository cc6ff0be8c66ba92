// A client of the installed library. It shows where the library and its texts lie, and one of the texts. The
// plugins that its arguments name must load.
#include <automation/exports.h>
#include <errors.h>
#include <model/IReport.h>
#include <platform/res/resource.h>
#include <platform/system/library.h>

#include <cstdio>

int main(int argc, char** argv) {
  std::puts(vr::moduleFolder().c_str());
  std::puts(vr::resourceFolder().c_str());
  std::puts(vr::LoadString(vr::error::notImplemented.value).value_or("no text").c_str());
  for (int i = 1; i < argc; ++i)
    if (const vr::Library plugin(argv[i]); !plugin) std::puts(plugin.error().c_str());
  return vr::DllCanUnloadNow() == vr::S_OK ? 0 : 1;
}
