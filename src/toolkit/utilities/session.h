// What the host's session asks of the toolkit.
#pragma once

bool path_is_directory(const char* path);
