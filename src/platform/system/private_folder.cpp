/*
 * Hands the path made in the constructor to removeHeldFolder on destruction; being const, it
 * cannot change between.
 */
#include "platform/system/private_folder.h"

#include "platform/system/file.h"
#include "platform/system/held_folder.h"

namespace vr {

PrivateFolder::PrivateFolder(const std::string& otherFolder)
    : path(makeHeldFolder(temporaryFolderOr(otherFolder) + "/~vr")) {}

PrivateFolder::~PrivateFolder() {
  removeHeldFolder(path);
}

}  // namespace vr
