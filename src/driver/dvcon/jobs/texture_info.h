// Inside the library: models to convert, and textures for their shapes, from the XML file that
// the command line names where a program offers that (DVCON_OPTION_INPUT). texture_info.cpp shows it.
#pragma once

#include <string>
#include <vector>

struct dvfTextureInput;

// The models that the file names, as far as they are there. False when it can't be read to its end
// (reported).
bool dvconXmlReadFileList(const char* path, std::vector<std::string>* models);

// What the file says of a model; nothing without an entry for it. False as above.
bool dvconXmlReadTextureInfo(const char* path, const char* model, dvfTextureInput* input);

// The same for a job's model. Always true without such a file.
bool dvconTextureInfoRead(const char* model, dvfTextureInput* input);
