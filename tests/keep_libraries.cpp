// A leak in a graphics driver can be told from one of ours only while the driver is loaded. So nothing is unloaded in
// test programs.
extern "C" int dlclose(void*)
{
    return 0;
}
