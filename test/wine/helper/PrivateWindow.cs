using System;
using System.Runtime.InteropServices;

// A window as Chrome has one: only screen readers hear that it is private.
[ComVisible(true), ClassInterface(ClassInterfaceType.None)]
public class Spoken : IAccessible
{
    public object get_accParent() { return null; }
    public int get_accChildCount() { return 0; }
    public object get_accChild(object child) { return null; }
    public string get_accName(object child) { return "News - Google Chrome (Incognito)"; }
}

[ComVisible(true), Guid("618736e0-3c3d-11cf-810c-00aa00389b71"), InterfaceType(ComInterfaceType.InterfaceIsDual)]
public interface IAccessible
{
    [return: MarshalAs(UnmanagedType.IDispatch)] object get_accParent();
    int get_accChildCount();
    [return: MarshalAs(UnmanagedType.IDispatch)] object get_accChild(object child);
    string get_accName(object child);
}

static class PrivateWindow
{
    const int VisibleWithFrame = 0x10cf0000;
    const int GetObject = 0x3d;
    const int ClientArea = -4;

    delegate IntPtr Answer(IntPtr window, int message, IntPtr w, IntPtr l);
    [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
    struct Class { public int style; public Answer answer; public int a, b; public IntPtr instance, icon, cursor, brush; public string menu, name; }
    [StructLayout(LayoutKind.Sequential)]
    struct Message { public IntPtr window; public int message; public IntPtr w, l; public int time, x, y, more; }

    [DllImport("user32.dll", EntryPoint = "RegisterClassW", CharSet = CharSet.Unicode)] static extern short RegisterClass(ref Class kind);
    [DllImport("user32.dll", EntryPoint = "CreateWindowExW", CharSet = CharSet.Unicode)]
    static extern IntPtr CreateWindow(int more, string kind, string title, int style, int x, int y, int width, int height, IntPtr parent, IntPtr menu, IntPtr instance, IntPtr data);
    [DllImport("user32.dll", EntryPoint = "DefWindowProcW")] static extern IntPtr Default(IntPtr window, int message, IntPtr w, IntPtr l);
    [DllImport("user32.dll", EntryPoint = "GetMessageW")] static extern int GetMessage(out Message message, IntPtr window, int from, int to);
    [DllImport("user32.dll", EntryPoint = "DispatchMessageW")] static extern IntPtr Dispatch(ref Message message);
    [DllImport("user32.dll")] static extern bool SetForegroundWindow(IntPtr window);
    [DllImport("oleacc.dll")] static extern IntPtr LresultFromObject(ref Guid kind, IntPtr w, IntPtr accessible);

    static readonly Answer answer = OnMessage;
    static readonly IntPtr spoken = Marshal.GetComInterfaceForObject(new Spoken(), typeof(IAccessible));

    static IntPtr OnMessage(IntPtr window, int message, IntPtr w, IntPtr l)
    {
        if (message != GetObject || (int)l.ToInt64() != ClientArea) return Default(window, message, w, l);
        Guid kind = typeof(IAccessible).GUID;
        return LresultFromObject(ref kind, w, spoken);
    }

    [STAThread]
    static void Main()
    {
        var kind = new Class { answer = answer, name = "Chrome_WidgetWin_1" };
        RegisterClass(ref kind);
        SetForegroundWindow(CreateWindow(0, kind.name, "News - Google Chrome", VisibleWithFrame, 50, 50, 400, 300, IntPtr.Zero, IntPtr.Zero, IntPtr.Zero, IntPtr.Zero));
        Message next;
        while (GetMessage(out next, IntPtr.Zero, 0, 0) > 0) Dispatch(ref next);
    }
}
