package corvanti.utils;

/** Right and bottom are exclusive. */
public class MRect {
    public int left;
    public int top;
    public int right;
    public int bottom;

    public MRect(int left, int top, int right, int bottom) {
        this.left = left;
        this.top = top;
        this.right = right;
        this.bottom = bottom;
    }
}
