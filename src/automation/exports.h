// The library's entry points for other programs, and the classes that they create.
#pragma once
#include "platform/com/basics.h"

namespace vr {

// Each of these functions answers a new object, by the interface that is asked for.
HRESULT createParameterValue(const GUID& iid, void** out);
HRESULT createParameterValues(const GUID& iid, void** out);
HRESULT createParameterValueInfo(const GUID& iid, void** out);
HRESULT createParameterValueInfos(const GUID& iid, void** out);
HRESULT createProjectFolder(const GUID& iid, void** out);  // The designer has it.

#pragma GCC visibility push(default)
extern "C" {
HRESULT DllGetClassObject(const GUID& clsid, const GUID& iid, void** out);
HRESULT DllCanUnloadNow();  // S_FALSE while a client holds something
// One class that fails does not keep the others from being done. The first failure is the answer.
HRESULT DllRegisterServer();
HRESULT DllUnregisterServer();
}
#pragma GCC visibility pop

}  // namespace vr
