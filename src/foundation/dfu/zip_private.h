// Shared by the sources of the zip packages.
#pragma once

// True for an archive without entries, which the archive library refuses to open.
bool dfuZipIsEmpty(const char* name);
