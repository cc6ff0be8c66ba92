// The class by which hosts open the project of a folder.
#include "automation/exports.h"
#include "automation/served/served.h"
#include "designer/database/environment/project_folder.h"
#include "platform/com/class_factory.h"
#include "served/IProjectFolder.h"

namespace vr {
namespace {

class CMProjectFolder : public Faces<CMProjectFolder, ServedWrapper, IProjectFolder> {
 public:
  ComPtr<IDispatch> Open(const std::string& folder) const { return OpenProjectFolder(folder); }

 private:
  ModuleLock inUse_;
};

}  // namespace

HRESULT createProjectFolder(const GUID& iid, void** out) {
  return createObject<CMProjectFolder>(iid, out);
}

}  // namespace vr
