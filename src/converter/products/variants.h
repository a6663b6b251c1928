// Makes the models that a product-link description wants (driver/ddpl/file.h): the source models are
// loaded, renamed, lose components, get parameters and are regenerated. Their files stay as they are.
#pragma once

struct ddplFile;

// 0, or -1 (reported). Either way each component's `client` is the model that was made for it, null for
// one that shares the model of another component, and `fullPath` the file that it came from.
int dtarnDplGenerate(ddplFile* file);
