// Files and folders by calls of the system, and the first bytes of files.
#pragma once

#include <cstdint>

// ---- The first 80 bytes of a file. They are valid until the next call

int32_t zemdevtest_get_header(const char* fileName, char** header, uint32_t* size);
int32_t zemdevtest_check_header(const char* fileName);

// ---- System calls. Only os_copy_file_w returns 0 on success

int32_t os_copy_file_w(const char16_t* from, const char16_t* to, int32_t onlyNew);
int32_t os_set_current_dir_w(const char16_t* folder);  // changes the folder of the whole process
int32_t os_get_current_dir_w(char16_t folder[259]);    // returns the length of the name
int32_t os_volume_info_w(const char16_t* root, char16_t label[259], char16_t fileSystem[31]);
// Returns an unused name for a temporary file in `folder` that begins with `prefix`. The caller
// frees the name with free().
char* os_tempnam(const char* folder, const char* prefix);
