// Files as objects in a document: the file itself in a package, or a link to it.
#pragma once
#include <string>

#include "platform/ole/stored_object.h"

namespace vr {

// What stands for the file: its picture when it is one, else a sheet with its name.
Presentation pictureOfFile(const std::string& path);
GUID classOfFile(const std::string& path);     // Only a compound file has a class.
FILETIME timeOfFile(const std::string& path);  // The time of its last change; 0 if it is not there.

// Both fill an empty storage. A link also keeps the way to the file from the document's folder, so that the
// two can move together.
HRESULT storePackage(IStorage& to, const std::string& path);
HRESULT storeLink(IStorage& to, const std::string& path, const std::string& documentFolder);

}  // namespace vr
