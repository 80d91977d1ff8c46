// A few made-up applications stand behind it: see ApplicationServices.h beside this folder.
#pragma once

typedef struct objc_object* id;
typedef struct objc_class* Class;
typedef const char* SEL;

inline SEL sel_registerName(const char* name) { return name; }
Class objc_getClass(const char* name);
