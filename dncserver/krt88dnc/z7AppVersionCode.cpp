// The version of the program, for tools that look into its file. Nobody else reads it; the attribute keeps it there.
[[gnu::used]] static const char cVersionMarker[] = "<<<###!!! Version 2.0.0 !!!###>>>";
