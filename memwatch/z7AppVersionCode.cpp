// The version as a text in the program's file, behind a zero byte, for tools that look into the file. Nobody reads the
// pointer; it keeps the text there.
[[gnu::used]] static const char* const pNochEiner = "\0<<<###!!! Version 2.0.0 !!!###>>>";
