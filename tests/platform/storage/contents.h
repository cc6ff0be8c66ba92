// What the storage tests write and read, in few words.
#pragma once
#include "platform/storage/storage.h"
#include "support/accidents.h"

namespace vr {

constexpr uint32_t kReadWrite = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
constexpr uint32_t kCreate = kReadWrite | STGM_CREATE;
constexpr uint32_t kEdit =
    STGM_READWRITE | STGM_SHARE_DENY_WRITE | STGM_TRANSACTED;  // as documents are opened
constexpr uint32_t kView = STGM_READ | STGM_SHARE_DENY_NONE | STGM_TRANSACTED;

// Throw COleException with the status when something fails.
void put(IStorage&, std::string_view stream, std::string_view bytes);  // creates the stream or replaces it
std::string get(IStorage&, std::string_view stream);
ComPtr<IStorage> folder(IStorage&, std::string_view name, uint32_t mode = kReadWrite);  // opens or creates it
ComPtr<IStorage> openFile(const std::string& path, uint32_t mode);
ComPtr<IStorage> createFile(const std::string& path, uint32_t mode = kCreate);
void expect(HRESULT);  // throws unless it succeeded
// "a=text Sub{b=5000*x}": elements in their order; a long run of one letter is counted.
std::string contents(IStorage&);
std::string contentsOf(const std::string& path);  // or the status with which it does not open

}  // namespace vr
