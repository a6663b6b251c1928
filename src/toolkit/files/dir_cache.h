// Folder listings that are kept for the next reader.
#pragma once

// After a change of the file or folder `path`: the listing that names it is read again.
void dir_cache_invalidate_path(const char* path);
