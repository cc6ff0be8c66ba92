// A file's access list, as the kernel stores it.
#pragma once
#include <string>

constexpr const char* kAccessList = "system.posix_acl_access";

// The owner reads and writes, user 7 reads, nobody else does anything.
inline const std::string kListWithReader{
    "\2\0\0\0"
    "\1\0\6\0\xFF\xFF\xFF\xFF"
    "\2\0\4\0\7\0\0\0"
    "\4\0\0\0\xFF\xFF\xFF\xFF"
    "\x10\0\4\0\xFF\xFF\xFF\xFF"
    "\x20\0\0\0\xFF\xFF\xFF\xFF",
    44};
